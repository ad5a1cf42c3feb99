import type { Page } from '@playwright/test';

/** A browser context like that of an iPhone. */
export const IPHONE = {
  hasTouch: true,
  isMobile: true,
  userAgent:
    'Mozilla/5.0 (iPhone; CPU iPhone OS 18_5 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/18.5 Mobile/15E148 Safari/604.1',
};

declare global {
  interface Window {
    /** All tracks opened since `watchDevices`. */
    openedTracks: MediaStreamTrack[];
  }
}

/** Notes the cameras and microphones that the page opens from now on. */
export const watchDevices = (page: Page): Promise<void> =>
  page.evaluate(() => {
    window.openedTracks = [];
    const ask = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
    navigator.mediaDevices.getUserMedia = async (wanted) => {
      const stream = await ask(wanted);
      window.openedTracks.push(...stream.getTracks());
      return stream;
    };
  });

export const openDevices = (page: Page): Promise<number> =>
  page.evaluate(() => window.openedTracks.filter(({ readyState }) => readyState === 'live').length);
