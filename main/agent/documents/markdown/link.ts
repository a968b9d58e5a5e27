/** A label and a target, which may hold words in brackets, as the addresses of an encyclopedia do. */
export const LINK = /\[([^\]]+)\]\(((?:\([^()]*\)|[^)])+)\)/g
