import { esc, type Html, trusted } from './html';

/** The shape of each tab's icon, and the details over it that stay visible when the shape is filled. */
const SHAPES: Record<string, [shape: string, details?: string]> = {
  home: [
    'M3.6 10.9 12 4l8.4 6.9V19a1.6 1.6 0 0 1-1.6 1.6H5.2A1.6 1.6 0 0 1 3.6 19Z',
    'M9.5 20.5v-5.3a1.2 1.2 0 0 1 1.2-1.2h2.6a1.2 1.2 0 0 1 1.2 1.2v5.3',
  ],
  chat: [
    'M12 4c4.9 0 8.7 3.2 8.7 7.4s-3.8 7.4-8.7 7.4c-1 0-2-.1-2.9-.4L5 20.3l.8-3.5c-1.6-1.3-2.5-3.2-2.5-5.4C3.3 7.2 7.1 4 12 4Z',
    'M8.3 11.5h.01M12 11.5h.01M15.7 11.5h.01',
  ],
  users: [
    'M9 4.8a3.4 3.4 0 1 1 0 6.8 3.4 3.4 0 0 1 0-6.8ZM2.8 19.3c.4-3.2 2.9-5.1 6.2-5.1s5.8 1.9 6.2 5.1Z',
    'M15.8 5a3.3 3.3 0 0 1 0 6.4M17.8 14.6c1.9.7 3.1 2.3 3.4 4.7',
  ],
  user: ['M12 4a3.9 3.9 0 1 1 0 7.8A3.9 3.9 0 0 1 12 4ZM4.6 20c.5-3.6 3.5-5.7 7.4-5.7s6.9 2.1 7.4 5.7Z'],
  settings: [
    'M10.3 5.2 10.5 2.9h3l.2 2.3 1.9.8 1.8-1.5 2.1 2.1L18 8.4l.8 1.9 2.3.2v3l-2.3.2-.8 1.9 1.5 1.8-2.1 2.1-1.8-1.5-1.9.8-.2 2.3h-3l-.2-2.3-1.9-.8-1.8 1.5-2.1-2.1L6 15.6l-.8-1.9-2.3-.2v-3l2.3-.2L6 8.4 4.5 6.6l2.1-2.1L8.4 6Z',
    'M12 9.3a2.7 2.7 0 1 1 0 5.4 2.7 2.7 0 0 1 0-5.4Z',
  ],
};

/** A tab's icon as an outline, or filled if its name ends with `Fill`. */
export function navIcon(name: string, size = 28, cls = ''): Html {
  const filled = name.endsWith('Fill');
  const [shape, details] = SHAPES[filled ? name.slice(0, -4) : name] ?? [];
  // The details of `users` lie beside its shape, so they keep the icon's colour.
  const ink = filled && !name.startsWith('users') ? ' stroke="var(--bg2)"' : '';
  return trusted(
    `<svg class="${esc(cls)}" width="${size}" height="${size}" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="1.8" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">${shape ? `<path d="${shape}"${filled ? ' fill="currentColor"' : ''}/>` : ''}${details ? `<path d="${details}"${ink}/>` : ''}</svg>`,
  );
}
