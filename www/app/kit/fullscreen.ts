interface PhoneVideo extends HTMLVideoElement {
  /** Some phones show nothing but a video alone on the full screen. */
  webkitEnterFullscreen?(): void;
}

/** Gives the element the whole screen, or takes it back. A wide video turns the phone on its side. */
export async function toggleFullScreen(el: HTMLElement, video?: PhoneVideo | null): Promise<void> {
  try {
    if (document.fullscreenElement) await document.exitFullscreen();
    else if (el.requestFullscreen) {
      await el.requestFullscreen();
      if (video && video.videoWidth > video.videoHeight) await screen.orientation.lock('landscape');
    } else video?.webkitEnterFullscreen?.();
  } catch {
    // The browser may refuse either: the video plays on where it is.
  }
}
