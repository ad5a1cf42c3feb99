/**
 * Offers the editors to the rest of the program without loading them: the first call of a function
 * here imports their module, and later calls reuse it. The types are what callers and editors
 * share.
 */
export interface CropOptions {
  shape?: 'circle' | 'rect';
  /** Width divided by height. */
  aspect?: number;
  /** The width of the result in pixels. */
  outW?: number;
  title?: string;
}

/**
 * The finished JPEG with its size in pixels.
 */
export interface Cropped {
  blob: Blob;
  w: number;
  h: number;
}

const editors = () => import('./editors');

export const cropImage = async (file: Blob, options?: CropOptions): Promise<Cropped | null> => (await editors()).cropImage(file, options);

export const editPhoto = async (photo: File): Promise<File | null> => (await editors()).editPhoto(photo);

export const editVideo = async (video: File): Promise<File | null> => (await editors()).editVideo(video);
