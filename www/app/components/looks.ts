import { type Html, html } from '#kit/html';
import './looks.css';

interface Scale {
  min: number;
  max: number;
  step?: number;
  /** Stands behind the number. */
  unit?: string;
  /** For screen readers, in place of the label. */
  title?: string;
}

const part = (value: number, { min, max }: Scale): string => `${Math.min(100, (100 * (value - min)) / (max - min))}%`;

/**
 * A row with a slider under its name and value. If the row isn't redrawn while the slider moves, call `followSliders`. The slider needs its
 * own `aria-label`, because the `label` element would name the `output`.
 */
export const sliderRow = (name: string, label: string, value: number, scale: Scale): Html => html`
  <label class="set-range">
    <span>${label}</span><output data-unit="${scale.unit}">${value}${scale.unit}</output>
    <input class="slider" type="range" name="${name}" min="${scale.min}" max="${scale.max}" step="${scale.step ?? 1}" value="${value}" aria-label="${scale.title ?? label}" style="--v:${part(value, scale)}">
  </label>`;

/** Updates the values beside sliders while these move. */
export function followSliders(root: HTMLElement): void {
  root.addEventListener('input', ({ target }) => {
    if (!(target instanceof HTMLInputElement) || target.type !== 'range') return;
    const { valueAsNumber: value, min, max } = target;
    target.style.setProperty('--v', part(value, { min: Number(min), max: Number(max) }));
    const output = target.parentElement!.querySelector('output')!;
    output.value = `${value}${output.dataset.unit}`;
  });
}
