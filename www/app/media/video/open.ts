/**
 * Turns a file into a video element that is ready to be read, or rejects with a text for the user.
 * The signal is the only way to release the element and its address, even after a failure, so
 * callers must abort it in the end.
 */
const PATIENCE = 15_000;

/** Opens a video in an invisible element. It is released when the signal fires. */
export function openVideo(file: Blob, signal: AbortSignal): Promise<HTMLVideoElement> {
  const video = document.createElement('video');
  const address = URL.createObjectURL(file);
  return new Promise((resolve, reject) => {
    // Still fires after a success, but then the promise is already settled.
    const late = setTimeout(() => reject(new Error('Видео долго открывается')), PATIENCE);
    signal.addEventListener(
      'abort',
      () => {
        clearTimeout(late);
        reject(signal.reason);
        video.removeAttribute('src');
        video.load();
        URL.revokeObjectURL(address);
      },
      { once: true },
    );
    const broken = () => reject(new Error('Не удалось открыть видео'));
    // A file with sound alone has a width of 0 and is refused.
    video.addEventListener('loadedmetadata', () => (video.videoWidth ? resolve(video) : broken()), { signal });
    video.addEventListener('error', broken, { signal });
    video.playsInline = true;
    video.preload = 'auto';
    video.src = address;
  });
}
