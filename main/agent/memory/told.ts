let told = 0

/**
 * For whatever the user says on purpose about what is remembered: a note, an edit, consent, a clear. Long conversations
 * keep what they were told of the past, until then.
 */
export function tell(): void {
  told += 1
}

/** Another number once something was told. */
export const toldSoFar = (): number => told
