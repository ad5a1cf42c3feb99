import type { Role } from '#common/types';
import { colour, type Html, html } from '#kit/html';
import './rolechip.css';

type Look = Pick<Role, 'name' | 'icon' | 'color'>;

const roleText = ({ name, icon }: Look): string => (icon ? `${icon} ${name}` : name);

/** The name of a role inside a text, in its colour. */
export const roleName = (role: Look): Html =>
  html`<span class="role-name" style="--c:${colour(role.color) ?? 'var(--text2)'}">${roleText(role)}</span>`;

/** The badge of a role. */
export const roleChip = (role: Look | null | undefined): Html | null =>
  role ? html`<span class="role-name role-chip" style="--c:${colour(role.color) ?? 'var(--text2)'}">${roleText(role)}</span>` : null;

/** The colour of a role as a dot. */
export const roleDot = ({ color }: Pick<Role, 'color'>): Html =>
  html`<i class="role-dot" style="--c:${colour(color) ?? 'var(--text3)'}"></i>`;
