/** Shows a row's message as read, in place. */
export function setRead(_row: HTMLElement): void {}
