import { isTurnedByNote } from '#core/cameranotes';

export interface Picture {
  bytes: Uint8Array<ArrayBuffer>;
  extension: string;
  /** In pixels. */
  width: number;
  height: number;
}

const STORED_AS_IS: Record<string, string> = { 'image/png': 'png', 'image/jpeg': 'jpg', 'image/jpg': 'jpg', 'image/gif': 'gif' };
const WIDEST = 640;
const SLOWEST_MS = 15_000;

/** The width of a picture as the user sees it, in pixels. 0 for its own width. */
export function shownWidth(image: HTMLImageElement, surface: HTMLElement): number {
  if (image.style.width.endsWith('px')) return Math.round(Number.parseFloat(image.style.width));
  // A picture as wide as the sheet may only be narrow because the window is.
  const { paddingLeft, paddingRight } = getComputedStyle(surface);
  const sheet = surface.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight);
  return image.clientWidth < Math.floor(sheet) ? image.clientWidth : 0;
}

/** Loads and converts a picture. Undefined when that fails: the document is saved without it. */
export async function loadPicture(address: string, shown: number): Promise<Picture | undefined> {
  if (!address) return undefined;
  try {
    const answer = await fetch(address, { signal: AbortSignal.timeout(SLOWEST_MS) });
    if (!answer.ok) return undefined;
    const blob = await answer.blob();
    const extension = STORED_AS_IS[blob.type];
    const image = await decoded(blob).catch((error) => {
      if (!extension) throw error;
    });
    // Other programs ignore the EXIF orientation, so such photos are drawn anew.
    const isReady = extension && !(image && (await isTurnedByNote(blob)));
    const natural = { width: image?.naturalWidth || 400, height: image?.naturalHeight || 300 };
    const width = Math.min(shown || natural.width, WIDEST);
    return {
      bytes: new Uint8Array(await (isReady ? blob : await drawn(image!, natural, extension ? 'image/jpeg' : 'image/png')).arrayBuffer()),
      extension: extension ?? 'png',
      width,
      height: Math.max(1, Math.round((width * natural.height) / natural.width)),
    };
  } catch {
    return undefined;
  }
}

async function decoded(blob: Blob): Promise<HTMLImageElement> {
  const image = new Image();
  const address = URL.createObjectURL(blob);
  try {
    await new Promise((done, fail) => {
      image.onload = done;
      image.onerror = fail;
      image.src = address;
    });
    return image;
  } finally {
    URL.revokeObjectURL(address);
  }
}

function drawn(image: HTMLImageElement, size: { width: number; height: number }, type: string): Promise<Blob> {
  const canvas = new OffscreenCanvas(size.width, size.height);
  canvas.getContext('2d')!.drawImage(image, 0, 0, size.width, size.height);
  return canvas.convertToBlob({ type, quality: 0.92 });
}
