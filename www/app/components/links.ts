import { type Html, none } from '#kit/html';
import type { OpenChat } from '#screens';

/** Opens an address: inside the application where it can, else outside. With a name for `download`, a file is saved under it. */
export function openLink(_address: string, _download: boolean | string = false, _fallback?: string): void {}

/** Opens the chat or person with a public name (without the at sign). */
export async function openMention(_name: string, _options?: OpenChat): Promise<void> {}

/** The map around a point: the block of tiles whose middle is the middle of the box that holds it. */
export const osmTiles = (_lat: number, _lng: number, _zoom = 15): Html => none;
