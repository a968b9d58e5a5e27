/** What a model has written as one code block, without its fence. Any other answer stays as it is. */
export const stripCodeFence = (answer: string): string =>
  /^\s*```[^\n]*\n([\s\S]*)```\s*$/.exec(answer)?.[1]?.trimEnd() ?? answer
