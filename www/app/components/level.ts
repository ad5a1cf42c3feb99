import { type Html, html, none } from '#kit/html';
import { icon } from '#kit/icons';
import './level.css';

/** The level that votes have brought a chat or bot to, as a mark after its name; nothing without one. */
export const levelBadge = (level: number | null | undefined): Html =>
  level && level > 0 ? html`<span class="level-pill" title="Уровень ${level}">${icon('bolt', 12)}${level}</span>` : none;
