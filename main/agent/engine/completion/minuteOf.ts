/** A time for people to read, such as "2026-03-01 09:30", in UTC. */
export const minuteOf = (time: Date): string => time.toISOString().slice(0, 16).replace('T', ' ')
