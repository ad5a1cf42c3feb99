import { filesOf } from '#common/messages/content';
import type { Message } from '#common/types';
import { $, $$, html } from '#kit/html';
import { icon } from '#kit/icons';
import { isStill } from '#kit/motion';
import { haptic } from '#kit/touch';

/** Messages whose spoilers the user has opened, so that a redrawn row shows them open. */
const revealed = new Set<number>();

export const isVeiled = (message: Message, item?: { spoiler?: boolean }): boolean =>
  (!!filesOf(message).spoiler || !!item?.spoiler) && !revealed.has(message.id ?? 0);

/** Covers a picture behind a spoiler. */
export const spoilerOverlay = html`<m-veil aria-hidden="true"><canvas></canvas><span>${icon('eyeOff', 18)}Спойлер</span></m-veil>`;

/** What the accessible name of a covered picture ends with. */
export const VEILED = ' под спойлером, показать';

/** Shows all pictures of a message. */
export function revealSpoiler({ id }: Message, element: HTMLElement): void {
  haptic(8);
  revealed.add(id as number);
  for (const holder of $$('.veiled', element.closest('.bubble') ?? element)) {
    holder.classList.add('revealed');
    holder.dataset.act = 'media';
    // Single pictures have their name in a hidden text, those of albums in `aria-label`.
    if (holder.ariaLabel) holder.ariaLabel = holder.ariaLabel.replace(VEILED, '');
    const name = $('.unseen', holder);
    if (name) name.textContent = name.textContent!.replace(VEILED, '');
  }
}

interface Spark {
  x: number;
  y: number;
  vx: number;
  vy: number;
  phase: number;
}

/** The covers in sight, with their sparks. */
const veils = new Map<HTMLCanvasElement, Spark[]>();
let frame = 0;

const around = (at: number, size: number): number => (at + size) % size;

function draw(): void {
  for (const [canvas, sparks] of veils) {
    const { width, height } = canvas;
    const pen = canvas.getContext('2d')!;
    pen.clearRect(0, 0, width, height);
    pen.fillStyle = '#fff';
    for (const spark of sparks) {
      spark.x = around(spark.x + spark.vx, width);
      spark.y = around(spark.y + spark.vy, height);
      spark.phase += 0.02;
      pen.globalAlpha = 0.35 + 0.45 * Math.abs(Math.sin(spark.phase));
      pen.fillRect(spark.x, spark.y, 1.4, 1.4);
    }
  }
  frame = veils.size ? requestAnimationFrame(draw) : 0;
}

const speed = (): number => (Math.random() - 0.5) * 0.35;

/** One spark for so many square pixels. */
const ROOM = 900;

const sight = new IntersectionObserver((entries) => {
  for (const { target, isIntersecting, boundingClientRect: box } of entries) {
    const canvas = target as HTMLCanvasElement;
    veils.delete(canvas);
    if (!isIntersecting || isStill()) continue;
    canvas.width = Math.max(40, Math.round(box.width));
    canvas.height = Math.max(40, Math.round(box.height));
    const { width, height } = canvas;
    const spark = () => ({ x: Math.random() * width, y: Math.random() * height, vx: speed(), vy: speed(), phase: Math.random() });
    veils.set(canvas, Array.from({ length: Math.round((width * height) / ROOM) }, spark));
  }
  if (veils.size && !frame) frame = requestAnimationFrame(draw);
});

/** Animates its sparks while it is in sight. As a custom element it notices by itself when its row is inserted or moved. */
class Veil extends HTMLElement {
  connectedCallback(): void {
    sight.observe(this.firstElementChild!);
  }

  disconnectedCallback(): void {
    const canvas = this.firstElementChild as HTMLCanvasElement;
    sight.unobserve(canvas);
    veils.delete(canvas);
  }
}
customElements.define('m-veil', Veil);
