/** The parts of a command line, without regard to quotes, and the whole line as the last one. */
export const segmentsOf = (command: string): string[] => [
  ...command
    .split(/&&|\|\||[;\n|]/)
    .map((part) => part.trim())
    .filter(Boolean),
  command,
]
