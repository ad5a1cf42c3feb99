import type { Topic } from '#common/types';
import { type Html, html } from '#kit/html';
import './topictile.css';

/** The names of topic colours, by their numbers. */
export const COLOURS = ['Синий', 'Фиолетовый', 'Сиреневый', 'Красный', 'Оранжевый', 'Жёлтый', 'Зелёный', 'Бирюзовый'];

export const hue = (color = 0): Html => html`--c:hsl(${(Number(color) || 0) * 45 + 215} 75% 60%)`;

/** The icon of a topic on its colour. */
export const topicTile = ({ icon, color }: Pick<Topic, 'icon' | 'color'>): Html =>
  html`<span class="topic-icon" style="${hue(color)}" aria-hidden="true">${icon || '#'}</span>`;
