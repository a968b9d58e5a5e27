const KEPT_MS = 30 * 60_000

/** One record for each folder that somebody asks about, until nobody has for half an hour. */
export class PerFolder<T> {
  readonly #kept = new Map<string, { record: T; usedAt: number }>()

  constructor(private readonly make: (folder: string) => T) {}

  of(folder: string): T {
    const record = this.peek(folder) ?? this.make(folder)
    this.#kept.set(folder, { record, usedAt: Date.now() })
    return record
  }

  peek(folder: string): T | undefined {
    return this.#kept.get(folder)?.record
  }

  /** True when nothing is left. */
  dropIdle(now = Date.now()): boolean {
    for (const [folder, { usedAt }] of this.#kept) if (now - usedAt > KEPT_MS) this.#kept.delete(folder)
    return this.#kept.size === 0
  }
}
