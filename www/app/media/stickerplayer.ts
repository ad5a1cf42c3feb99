import { atMost } from '#common/atmost';
import { afterFrame, ignore } from '#core/async';
import { bus } from '#core/bus';
import { inBackground } from '#core/platform';
import { onAdded } from '#kit/added';
import { $, $$, h, html } from '#kit/html';
import { isStill } from '#kit/motion';
import { animationText } from './animationtext';

/** Plays all stickers that `stickerEl` has drawn, while they are visible. */

interface Playing {
  play(): void;
  pause(): void;
  end(): void;
}

const players = new Map<HTMLElement, Playing>();
const seen = new Set<HTMLElement>();
const starting = new Set<HTMLElement>();

/** Building an animation takes long on weak phones, so each has a frame of its own. */
const inTurn = atMost(1);

async function play(box: HTMLElement): Promise<void> {
  // Without animations, the still picture stays, or the first frame if there is none.
  const still = isStill();
  if (inBackground() || (still && $('.stk-p', box))) return;
  const player = players.get(box);
  if (player) return still ? player.pause() : player.play();
  if (starting.has(box)) return;
  starting.add(box);
  box.classList.remove('fail');
  try {
    const build = await (box.dataset.k === 'webm' ? video : animation)(box.dataset.stk!);
    await inTurn(async () => {
      await afterFrame();
      // The sticker may have left the window meanwhile.
      if (!box.isConnected || !seen.has(box)) return;
      const layer = h(html`<span class="stk-a"></span>`);
      box.append(layer);
      players.set(
        box,
        build(layer, !still, () => {
          // Copied rows, as in menus, contain the canvas of the original.
          for (const other of $$(':scope > .stk-a', box)) if (other !== layer) other.remove();
          box.classList.add('ok');
        }),
      );
      sweepLater();
    });
  } catch {
    // If the file or the player fails to load, the still picture stays until the sticker is visible again.
    end(box);
    box.classList.add('fail');
  } finally {
    starting.delete(box);
  }
}

type Build = (layer: HTMLElement, moves: boolean, drawn: () => void) => Playing;

async function animation(address: string): Promise<Build> {
  const [{ default: lottie }, text] = await Promise.all([import('lottie-web/build/player/lottie_light'), animationText(address)]);
  return (container, autoplay, drawn) => {
    const item = lottie.loadAnimation({
      container,
      autoplay,
      loop: true,
      renderer: 'svg',
      animationData: ownParts(JSON.parse(text)),
      rendererSettings: { progressiveLoad: true, hideOnTransparent: true },
    });
    // Draws only the animation's own frames. By default, phones draw up to four times as many.
    item.setSubframe(false);
    item.addEventListener('DOMLoaded', drawn);
    return { play: () => item.play(), pause: () => item.pause(), end: () => item.destroy() };
  };
}

interface Part {
  ty?: number | string;
  refId?: string;
  layers?: Part[];
  shapes?: Part[];
  it?: Part[];
  c?: { k?: unknown };
}

/** The most parts that an animation may have. Usual ones have some hundreds; too many would freeze the page. */
const MOST_PARTS = 20_000;

/** Counts the parts that will be drawn. Scenes can contain others many times, so a small file may have billions. */
function partsOf({ layers, assets = [] }: { layers?: Part[]; assets?: (Part & { id?: string })[] }): number {
  const scenes = new Map(assets.map(({ id, layers }) => [id, layers]));
  const known = new Map<string, number>();
  const scene = (id: string): number => {
    const count = known.get(id);
    if (count !== undefined) return count;
    // Infinity until it is counted, so that a scene that contains itself is found.
    known.set(id, Number.POSITIVE_INFINITY);
    const found = all(scenes.get(id));
    known.set(id, found);
    return found;
  };
  const copies = ({ ty, c }: Part): number =>
    ty === 'rp' ? Math.max(1, ...[c?.k].flat().flatMap((k) => (k as { s?: number[] })?.s ?? Number(k) ?? 1)) : 1;
  const all = (parts: Part[] = []): number =>
    parts.reduce((sum, part) => sum + 1 + all(part.shapes) + all(part.it) + (part.refId ? scene(part.refId) : 0), 0) *
    parts.reduce((times, part) => times * copies(part), 1);
  return all(layers);
}

const MOST_PIXELS = 4_000_000;

/** Whether a picture inside an animation is small, by the size in its first bytes. A picture of 30 KB can take a gigabyte of memory. */
function isSmallPng(address: string): boolean {
  const [, start] = /^data:image\/png;base64,(iVBORw0KGgo[\w+/]{21})/.exec(address) ?? [];
  if (!start) return false;
  const bytes = new DataView(Uint8Array.from(atob(start), (sign) => sign.charCodeAt(0)).buffer);
  return bytes.getUint32(16) * bytes.getUint32(20) <= MOST_PIXELS;
}

/** Removes pictures and fonts from other servers, which would learn who sees the sticker. */
function ownParts<T extends { assets?: { p?: unknown }[]; fonts?: unknown }>(data: T): T {
  if (!(partsOf(data as object) <= MOST_PARTS)) throw new Error('The animation has too many parts');
  for (const asset of data.assets ?? [])
    if (asset.p !== undefined && !isSmallPng(String(asset.p))) Object.assign(asset, { u: '', p: 'data:,', e: 1 });
  delete data.fonts;
  return data;
}

const video = async (address: string): Promise<Build> => {
  return (layer, autoplay, drawn) => {
    const film = document.createElement('video');
    Object.assign(film, { muted: true, loop: true, playsInline: true, autoplay, src: address });
    film.addEventListener(autoplay ? 'playing' : 'loadeddata', drawn, { once: true });
    layer.append(film);
    return {
      play: () => void film.play().catch(ignore),
      pause: () => film.pause(),
      end() {
        film.removeAttribute('src');
        // Releases the video decoder.
        film.load();
      },
    };
  };
};

function end(box: HTMLElement): void {
  players.get(box)?.end();
  players.delete(box);
  box.classList.remove('ok');
  for (const layer of $$(':scope > .stk-a', box)) layer.remove();
}

const AWAY = 4000;
let sweeping = false;

/** Frees stickers that have left the page, or weren't visible for a while. */
function sweepLater(before = new Set<HTMLElement>()): void {
  if (sweeping) return;
  sweeping = true;
  setTimeout(() => {
    sweeping = false;
    for (const box of players.keys()) if (!box.isConnected || (before.has(box) && !seen.has(box))) end(box);
    if (players.size) sweepLater(new Set([...players.keys()].filter((box) => !seen.has(box))));
  }, AWAY);
}

const eye = new IntersectionObserver(
  (entries) => {
    for (const { target, isIntersecting } of entries) {
      const box = target as HTMLElement;
      if (isIntersecting) {
        seen.add(box);
        void play(box);
      } else {
        seen.delete(box);
        players.get(box)?.pause();
      }
    }
  },
  { rootMargin: '80px', scrollMargin: '80px' } as IntersectionObserverInit,
);

/** Plays or pauses all visible stickers, after the page was hidden or shown, or the settings changed. */
function turn(): void {
  if (inBackground()) for (const player of players.values()) player.pause();
  else
    for (const box of seen) {
      if (isStill()) players.get(box)?.pause();
      void play(box);
    }
}
document.addEventListener('visibilitychange', turn);
addEventListener('quorvex:pause', turn);
addEventListener('quorvex:resume', turn);
bus.on('settings', () => requestAnimationFrame(turn));

onAdded('[data-stk]', (box) => eye.observe(box));
