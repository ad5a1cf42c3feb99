import { afterFrame, sleep } from '#core/async';
import { $, h, html } from '#kit/html';
import { appRoot, openOverlay, reveal } from '#kit/overlays';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { parseQr } from './parse';

/** Not every browser has it, and its types aren't there yet. */
interface Detector {
  detect(picture: HTMLVideoElement): Promise<{ rawValue: string }[]>;
}
declare global {
  interface Window {
    BarcodeDetector?: { new (options: { formats: string[] }): Detector; getSupportedFormats?(): Promise<string[]> };
  }
}

/** Whether the browser reads QR codes out of the camera's picture. */
export async function hasDetector(): Promise<boolean> {
  const { BarcodeDetector } = window;
  if (!BarcodeDetector || !navigator.mediaDevices?.getUserMedia) return false;
  if (!BarcodeDetector.getSupportedFormats) return true;
  return BarcodeDetector.getSupportedFormats().then(
    (formats) => formats.includes('qr_code'),
    () => false,
  );
}

const PAUSE = 250;

/** Shows what the camera sees until there is a code in it. Whoever would rather type it is asked by `typed`. */
export function cameraCode(prompt: string, typed: () => Promise<string | null>): Promise<string | null> {
  const el = h(html`
    <section class="qr-camera" role="dialog" aria-modal="true" aria-label="${prompt}" data-theme="dark">
      <video autoplay muted playsinline></video><div class="aim"></div><p>${prompt}</p>
      <div class="modal-foot"><button type="button" class="btn" data-act="cancel">Отмена</button><button type="button" class="btn" data-act="type">Ввести код</button></div>
    </section>`);
  const video = $<HTMLVideoElement>('video', el)!;
  const life = new AbortController();
  const { signal } = life;
  return new Promise((resolve) => {
    const end = (code: string | null | Promise<string | null>) => {
      if (signal.aborted) return;
      life.abort();
      takeOff();
      el.classList.remove('show');
      setTimeout(() => el.remove(), 250);
      resolve(code);
    };
    const takeOff = openOverlay(() => end(null));
    $('[data-act="cancel"]', el)!.onclick = () => end(null);
    $('[data-act="type"]', el)!.onclick = () => end(typed());
    appRoot().append(el);
    reveal([el], signal);
    void look(video, signal).then(
      (code) => end(code),
      () => {
        if (!signal.aborted) toast('Нет доступа к камере');
        end(null);
      },
    );
  });
}

/** Looks for a code a few times a second. The camera is free again whichever way that ends. */
async function look(video: HTMLVideoElement, signal: AbortSignal): Promise<string | null> {
  const stream = await navigator.mediaDevices.getUserMedia({ video: { facingMode: 'environment' }, audio: false });
  try {
    const detector = new window.BarcodeDetector!({ formats: ['qr_code'] });
    video.srcObject = stream;
    while (!signal.aborted) {
      const seen = video.readyState >= 2 ? await detector.detect(video).catch(() => []) : [];
      for (const { rawValue } of seen) {
        const code = parseQr(rawValue);
        if (!code || signal.aborted) continue;
        haptic(20);
        return code;
      }
      await sleep(PAUSE);
      await afterFrame();
    }
    return null;
  } finally {
    for (const track of stream.getTracks()) track.stop();
  }
}
