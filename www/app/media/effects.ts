/*
 * Plays a short effect over the whole application. `playEffect` measures the root, builds the
 * pieces for a name, puts them into one layer and removes that layer after a fixed time. Chance
 * gives each piece its path and delay, which are handed to the styles as custom properties, so no
 * script runs while the pieces fly. Confetti and fireworks are coloured bits; other names get
 * emoji, and unknown ones ✨.
 */
import { own } from '#common/own';
import { after } from '#core/async';
import { animEmoji } from '#kit/emoji';
import { type Html, h, html } from '#kit/html';
import { isStill } from '#kit/motion';
import { appRoot } from '#kit/overlays';
import { haptic } from '#kit/touch';
import './effects.css';

/** The effects for messages. */
export const EFFECTS = [
  { key: 'confetti', emoji: '🎊', label: 'Конфетти' },
  { key: 'hearts', emoji: '❤️', label: 'Сердечки' },
  { key: 'fire', emoji: '🔥', label: 'Огонь' },
  { key: 'fireworks', emoji: '🎆', label: 'Салют' },
  { key: 'party', emoji: '🎉', label: 'Праздник' },
  { key: 'like', emoji: '👍', label: 'Лайк' },
  { key: 'snow', emoji: '❄️', label: 'Снег' },
  { key: 'money', emoji: '💸', label: 'Деньги' },
] as const;

/** The emoji of each effect. */
const FX: Record<string, readonly string[]> = {
  hearts: ['❤️', '💖', '💗', '💕'],
  fire: ['🔥'],
  party: ['🎉', '🥳', '🎊'],
  like: ['👍', '👏'],
  snow: ['❄️'],
  money: ['💸', '💰', '🤑'],
};

const COLORS = ['#ff3b30', '#ff9500', '#ffcc00', '#34c759', '#5ac8fa', '#007aff', '#af52de', '#ff2d55'];
/** Where rockets burst, as parts of the window. */
const BURSTS = [
  [0.3, 0.35],
  [0.7, 0.3],
  [0.5, 0.55],
];

/** How many emoji are animated pictures. More would overload a phone. */
const LIVELY = 8;
/**
 * In ms. It has to outlast the slowest emoji, with a `--wait` of up to 1 s and a `--time` of up to
 * 3.4 s, 4.4 s together.
 */
const LASTS = 4800;

const between = (low: number, high: number): number => low + Math.random() * (high - low);
/**
 * Starts again after the last entry: with 8 colours, piece 9 gets entry 1. The list must not be
 * empty.
 */
const inTurn = <T>(list: readonly T[], i: number): T => list[i % list.length];
const pieces = (count: number, draw: (i: number) => Html): Html[] => Array.from({ length: count }, (_, i) => draw(i));

const confetti = (width: number): Html[] =>
  pieces(110, (i) => {
    const way = `--x:${between(0, width)}px;--dx:${between(-120, 120)}px;--turn:${between(360, 1080)}deg`;
    return html`<i class="bit" style="--c:${inTurn(COLORS, i)};${way};--wait:${between(0, 0.6)}s;--time:${between(1.8, 3)}s"></i>`;
  });

const fireworks = (width: number, height: number): Html[] =>
  pieces(90, (i) => {
    const [x, y] = inTurn(BURSTS, i);
    const [angle, far] = [between(0, 2 * Math.PI), between(60, 170)];
    // The end point lies on a circle around the burst, moved down by 40 px: angle 0 and distance
    // 100 give 100 px to the right and 40 px down.
    const way = `--dx:${Math.cos(angle) * far}px;--dy:${Math.sin(angle) * far + 40}px`;
    // Three volleys of 30, 0.35 s apart. As `inTurn` spreads the pieces over the bursts, each
    // volley has 10 sparks at each of them: spark 31 belongs to the second volley and to burst 1.
    const wait = Math.floor(i / 30) * 0.35 + between(0, 0.1);
    return html`<i class="spark" style="--c:${inTurn(COLORS, i)};--x:${x * width}px;--y:${y * height}px;${way};--wait:${wait}s"></i>`;
  });

function emoji(name: string, width: number): Html[] {
  const set = own(FX, name) ?? ['✨'];
  const way = name === 'snow' || name === 'money' ? 'drop' : 'rise';
  return pieces(26, (i) => {
    const place = `--x:${between(0, width - 40)}px;--dx:${between(-60, 60)}px;--size:${between(0.7, 1.4)}`;
    const sign = inTurn(set, i);
    return html`<span class="${way}" style="${place};--wait:${between(0, 1)}s;--time:${between(2.2, 3.4)}s">${i < LIVELY ? animEmoji(sign, 44) : sign}</span>`;
  });
}

/** Plays an effect once over the whole application. */
export function playEffect(name: string): void {
  // Comes before everything else, so the haptic signal is left out too.
  if (isStill()) return;
  const root = appRoot();
  const { offsetWidth: width, offsetHeight: height } = root;
  const flying = name === 'confetti' ? confetti(width) : name === 'fireworks' ? fireworks(width, height) : emoji(name, width);
  const layer = h(html`<div class="fx" style="--h:${height}px" aria-hidden="true">${flying}</div>`);
  root.append(layer);
  haptic([20, 40, 20]);
  after(LASTS, () => layer.remove());
}
