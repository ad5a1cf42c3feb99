import { type Html, html, none } from '#kit/html';
import { icon } from '#kit/icons';
import './level.css';

/** The badge with the level of a chat or bot, which votes raise. Null without a level. */
export const levelBadge = (level: number | null | undefined): Html =>
  level && level > 0 ? html`<span class="level-pill" title="Уровень ${level}">${icon('bolt', 12)}${level}</span>` : none;
