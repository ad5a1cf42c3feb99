/*
 * Opens the viewer, takes messages away through bus events, and reads from the DOM which picture
 * is visible and what the counter says. In the first test each picture has its own message, so
 * they go one at a time. In the second they share one, so a single event must empty the viewer.
 */
import '/www/styles/index.css';
import { expect, test } from 'vitest';
import { bus } from '#core/bus';
import { until } from '#core/standin';
import { $ } from '#kit/html';
import { openViewer } from './viewer';

const picture = (id: number) => ({
  url: `data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9" id="p${id}"/>`,
  message: { id, chat_id: 7 },
});
const takeBack = (id: number) => bus.emit('msg:delete', { chat_id: 7, id });
/** The visible picture and the counter above it. */
const seen = () => [
  /id="(p\d)/.exec($<HTMLImageElement>('.viewer-slide:not([inert]) img')?.src ?? '')?.[1],
  $('.viewer-count')?.textContent,
];

test('a picture whose message is deleted gives way to the next one, and the last one closes the viewer', async () => {
  openViewer([1, 2, 3, 4].map(picture), 1);
  expect(seen()).toEqual(['p2', '2 из 4']);
  // Kept to compare identity: removing a neighbour must leave the visible element itself in place,
  // not build an equal one.
  const shown = $('.viewer-slide:not([inert])');
  takeBack(1);
  expect([...seen(), $('.viewer-slide:not([inert])') === shown]).toEqual(['p2', '1 из 3', true]);
  bus.emit('msg:delete', { chat_id: 8, id: 2 });
  takeBack(2);
  expect(seen()).toEqual(['p3', '1 из 2']);
  takeBack(4);
  expect(seen()).toEqual(['p3', '']);
  takeBack(3);
  // The layer leaves the document only some time after closing has begun, hence the wait.
  await until(() => expect($('.viewer')).toBeNull());
});

test('all pictures of a deleted message go at once, and with a history that was cleared', async () => {
  const album = { id: 5, chat_id: 7, type: 'album', created_at: 1 } as const;
  for (const end of [() => takeBack(5), () => bus.emit('msgs:reload', 7)]) {
    openViewer(
      [1, 2].map((id) => ({ url: picture(id).url })),
      0,
      album,
    );
    end();
    await until(() => expect($('.viewer')).toBeNull());
  }
});
