/*
 * Lets the user frame a picture in a full panel and resolves with the part inside the frame, as a
 * JPEG. `cropImage` loads the file through a `blob:` address, makes a reduced preview and passes
 * both to a `Crop`; `choose` then opens the panel and waits for it to close. Input changes the
 * `Crop` and then redraws, so canvas and slider follow its state. The screen shows the preview but
 * the cut reads the loaded image, so both are released only after `choose` has settled.
 */
import { mdiRestore, mdiRotateRight } from '@mdi/js?media';
import { busy, onActs } from '#kit/actions';
import { loadPicture } from '#kit/files';
import { fromCentre, onFingers } from '#kit/fingers';
import { $, h, html } from '#kit/html';
import { openPanel } from '#kit/panel';
import { toolIcon } from '#kit/toolicon';
import { Crop } from './crop';
import type { CropOptions, Cropped } from './screens';
import './editors.css';

/** The longer side of the preview, in pixels. The result is cut from the original file. */
const PREVIEW = 2560;
/**
 * Factors for the scale. Minus divides by what plus multiplies, so one press of each cancels out,
 * unless a zoom limit was met.
 */
const ZOOM_KEYS: Record<string, number> = { '+': 1.1, '=': 1.1, '-': 1 / 1.1 };
/**
 * The picture moves against the arrow: ArrowLeft shifts it 16 pixels to the right, so the frame
 * seems to travel left over it.
 */
const MOVES: Record<string, [number, number]> = { ArrowLeft: [16, 0], ArrowRight: [-16, 0], ArrowUp: [0, 16], ArrowDown: [0, -16] };

const cropperHtml = (title: string) => html`
  <div class="cut" data-theme="dark" aria-label="${title}">
    <header class="cut-head">
      <button class="btn small ghost" data-act="cancel">Отмена</button><h2>${title}</h2><button class="btn small primary" data-act="done">Готово</button>
    </header>
    <div class="cut-stage"><canvas></canvas></div>
    <footer class="cut-foot">
      <div class="crop-tools">
        <button class="icon-btn fill" data-act="turn" title="Повернуть" aria-label="Повернуть">${toolIcon(mdiRotateRight, 24)}</button>
        <input type="range" class="slider" min="0" max="1" step="0.001" value="0" aria-label="Масштаб">
        <button class="icon-btn fill" data-act="reset" title="Сбросить" aria-label="Сбросить">${toolIcon(mdiRestore, 24)}</button>
      </div>
    </footer>
  </div>`;

/** A smaller copy of a large photo, which would take too much memory. If the browser can't make one, the original is used. */
async function previewOf(file: Blob, image: HTMLImageElement): Promise<CanvasImageSource> {
  const { naturalWidth: w, naturalHeight: h } = image;
  // A photo of 4000 × 3000 gives 0.64, so the copy is 2560 × 1920. `Crop` draws it at the size of
  // the original, so the two line up.
  const factor = PREVIEW / Math.max(w, h);
  if (factor >= 1) return image;
  const size = { resizeWidth: Math.round(w * factor), resizeHeight: Math.round(h * factor), resizeQuality: 'medium' } as const;
  // Failing here costs only memory, so the error is swallowed and the full image is drawn instead.
  return createImageBitmap(file, size).catch(() => image);
}

/** Lets the user crop a picture. Resolves with null when they cancel, or when the file is no picture. */
export async function cropImage(
  file: Blob,
  { shape = 'circle', aspect = 1, outW = 640, title = 'Фото профиля' }: CropOptions = {},
): Promise<Cropped | null> {
  const address = URL.createObjectURL(file);
  try {
    const image = await loadPicture(address);
    const preview = await previewOf(file, image);
    // Settles when the panel closes. Until then the `Crop` needs both the image and the preview.
    const cropped = await choose(new Crop(image, preview, aspect, shape === 'circle'), title, outW);
    // A bitmap holds its pixels until it is closed. When the preview is the image itself, there is
    // nothing to close.
    if (preview instanceof ImageBitmap) preview.close();
    return cropped;
  } catch {
    // A file that can't be loaded ends like a cancelled crop. A caller that wants to tell them
    // apart must check the file first, as `editPhoto` does.
    return null;
  } finally {
    URL.revokeObjectURL(address);
  }
}

function choose(crop: Crop, title: string, outW: number): Promise<Cropped | null> {
  return new Promise((resolve) => {
    const layer = h(cropperHtml(title));
    const stage = $('.cut-stage', layer)!;
    const canvas = $<HTMLCanvasElement>('canvas', layer)!;
    const slider = $<HTMLInputElement>('.slider', layer)!;
    // Stays null unless "done" sets it. Closing the panel is what resolves the promise, so the
    // answer must be set before `close`.
    let answer: Cropped | null = null;
    const { close, signal } = openPanel(layer, { whole: true, leave: 250, onClose: () => resolve(answer) });

    const draw = () => {
      crop.draw(canvas);
      // Setting the value from code fires no `input` event, so writing the zoom back here can't
      // start a loop with the slider's own listener.
      slider.valueAsNumber = crop.zoom;
      slider.style.setProperty('--v', `${crop.zoom * 100}%`);
    };
    const layOut = () => {
      crop.layOut(stage.clientWidth, stage.clientHeight);
      draw();
    };
    const change = (run: () => void) => {
      run();
      draw();
    };
    // The stage has a size only once the panel is open, and the `Crop` starts with scale 0, so
    // this must come after `openPanel` and before any input.
    layOut();
    addEventListener('resize', layOut, { signal });

    let fingers = 0;
    onFingers(
      stage,
      (grip, { type, pointerId }) => {
        if (type === 'pointerdown') stage.setPointerCapture(pointerId);
        // The same number of fingers goes on with the gesture. When one is added or lifted, the
        // grip is taken anew, or the picture would jump to the new centre of the fingers.
        if (grip.fingers === fingers) return change(() => crop.place.follow(grip));
        fingers = grip.fingers;
        crop.place.take(grip);
      },
      { signal },
    );
    stage.addEventListener(
      'wheel',
      (event) => {
        event.preventDefault();
        // The exponent makes equal turns of the wheel there and back cancel out: a `deltaY` of
        // -100 enlarges by about 1.16 and 100 undoes it. The point under the mouse stays in place.
        change(() => crop.place.zoomTo(crop.place.scale * Math.exp(-0.0015 * event.deltaY), fromCentre(stage, event)));
      },
      { signal, passive: false },
    );
    slider.addEventListener('input', () => change(() => (crop.zoom = slider.valueAsNumber)), { signal });
    layer.addEventListener(
      'keydown',
      ({ key, target }) => {
        // The slider handles its arrow keys itself; without this they would move the picture too.
        if (target === slider) return;
        if (key in MOVES) change(() => crop.place.moveBy(...MOVES[key]));
        if (key in ZOOM_KEYS) change(() => crop.place.zoomTo(crop.place.scale * ZOOM_KEYS[key]));
      },
      { signal },
    );
    onActs(
      layer,
      {
        cancel: close,
        turn: () => change(() => crop.turn()),
        reset: () => change(() => crop.reset()),
        done: (button) =>
          void busy(button, async () => {
            // If the cut fails, the answer stays null and the panel closes all the same.
            answer = await crop.cut(outW).catch(() => null);
            close();
          }),
      },
      { signal },
    );
  });
}
