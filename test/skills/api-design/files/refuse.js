/**
 * Builds a refusal, with status 422 unless another is given.
 */
export const refuse = (code, message, status = 422) => ({ status, body: { error: { code, message } } })
