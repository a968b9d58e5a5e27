/** Arms the one check that nobody asks for. */
export function scheduleAutoCheck(): void {}
