/**
 * Greets by name, and falls back to a bare Hello when the name is empty or missing.
 */
export function greeting(name) {
  if (name) {
    return `Hello ${name}`
  } else {
    return 'Hello'
  }
}
