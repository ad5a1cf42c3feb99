interface PhoneVideo extends HTMLVideoElement {
  /** iPhones show only a video itself on the full screen. */
  webkitEnterFullscreen?(): void;
}

/** Shows the element on the full screen, or ends that. With a wide video, the phone turns on its side. */
export async function toggleFullScreen(el: HTMLElement, video?: PhoneVideo | null): Promise<void> {
  try {
    if (document.fullscreenElement) await document.exitFullscreen();
    else if (el.requestFullscreen) {
      await el.requestFullscreen();
      if (video && video.videoWidth > video.videoHeight) await screen.orientation.lock('landscape');
    } else video?.webkitEnterFullscreen?.();
  } catch {
    // The browser may refuse both.
  }
}
