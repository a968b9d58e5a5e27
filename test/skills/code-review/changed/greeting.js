/**
 * Greets by name, or just says `Hello` without one.
 */
export const greeting = (name) => (name ? `Hello ${name}` : 'Hello')
