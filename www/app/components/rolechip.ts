import type { Role } from '#common/types';
import { colour, type Html, html } from '#kit/html';
import './rolechip.css';

type Look = Pick<Role, 'name' | 'icon' | 'color'>;

const roleText = ({ name, icon }: Look): string => (icon ? `${icon} ${name}` : name);

/** A role in its own colour, as a word among others. */
export const roleName = (role: Look): Html =>
  html`<span class="role-name" style="--c:${colour(role.color) ?? 'var(--text2)'}">${roleText(role)}</span>`;

/** A role as the badge that it is. */
export const roleChip = (role: Look | null | undefined): Html | null =>
  role ? html`<span class="role-name role-chip" style="--c:${colour(role.color) ?? 'var(--text2)'}">${roleText(role)}</span>` : null;

/** Its colour alone, before its name. */
export const roleDot = ({ color }: Pick<Role, 'color'>): Html =>
  html`<i class="role-dot" style="--c:${colour(color) ?? 'var(--text3)'}"></i>`;
