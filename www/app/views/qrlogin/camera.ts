import { afterFrame, sleep } from '#core/async';
import { onActs } from '#kit/actions';
import { $, h, html } from '#kit/html';
import { openPanel } from '#kit/panel';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { parseQr } from './parse';

/** `BarcodeDetector` is missing in some browsers, and in TypeScript's types. */
interface Detector {
  detect(picture: HTMLVideoElement): Promise<{ rawValue: string }[]>;
}
declare global {
  interface Window {
    BarcodeDetector?: { new (options: { formats: string[] }): Detector; getSupportedFormats?(): Promise<string[]> };
  }
}

/** Whether the browser can read QR codes from the camera. */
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

/** Shows the camera until it finds a QR code. `typed` asks for the code as text. */
export function cameraCode(prompt: string, typed: () => Promise<string | null>): Promise<string | null> {
  const el = h(html`
    <section class="qr-camera" data-theme="dark">
      <video autoplay muted playsinline></video><div class="aim"></div><p>${prompt}</p>
      <div class="modal-foot"><button type="button" class="btn" data-act="cancel">Отмена</button><button type="button" class="btn" data-act="type">Ввести код</button></div>
    </section>`);
  el.ariaLabel = prompt;
  return new Promise((resolve) => {
    let answer = (): string | null | Promise<string | null> => null;
    const { signal, close } = openPanel(el, { whole: true, leave: 250, onClose: () => resolve(answer()) });
    onActs(el, {
      cancel: close,
      type: () => {
        answer = typed;
        close();
      },
    });
    void look($<HTMLVideoElement>('video', el)!, signal)
      .then(
        (code) => {
          if (code) answer = () => code;
        },
        () => !signal.aborted && toast('Нет доступа к камере'),
      )
      .then(close);
  });
}

/** Reads the camera's picture a few times a second. The camera is closed in any case. */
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
