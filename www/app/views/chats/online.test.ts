/*
 * Puts the strip into a scrollable tab with the real styles and lets one friend come and go,
 * checking that the rows below stay where they are.
 */
import '/www/styles/index.css';
import { expect, test, vi } from 'vitest';
import type { Chat } from '#common/types';
import { bus } from '#core/bus';
import { state } from '#core/state';
import { $ } from '#kit/html';
import { freshApp } from '#kit/testing';
import { onlineStrip } from './online';

const friend = (online: boolean): Chat => ({ id: 7, type: 'private', title: 'Соня', member: true, peer: { id: 5, name: 'Соня', online } });

test('the list opens at its top with whoever is online; who comes later moves no row', async () => {
  // Rows 2000 pixels high give the tab enough to scroll.
  freshApp('<div class="tab active"><div class="online" hidden></div><div class="rows" style="height:2000px"></div></div>');
  const [tab, strip, rows] = ['.tab', '.online', '.rows'].map((part) => $(part)!);
  const hear = (online: boolean) => {
    state.chats.set(7, friend(online));
    state.chatsLoaded = true;
    bus.emit('chats');
  };
  onlineStrip(strip);
  hear(true);
  await vi.waitFor(() => expect(strip.hidden).toBe(false));
  expect(tab.scrollTop).toBe(0);

  // Whoever goes leaves the strip only where that moves nothing.
  tab.scrollTop = 500;
  // At 500 the tab is scrolled past the strip, so it can be removed instead of being left empty.
  hear(false);
  await vi.waitFor(() => expect(strip.hidden).toBe(true));
  tab.scrollTop = 0;
  const place = rows.getBoundingClientRect().top;
  hear(true);
  await vi.waitFor(() => expect(strip.hidden).toBe(false));
  // The strip returns above the rows while the tab is at its top. Less than a pixel of difference
  // is allowed for rounding.
  expect(Math.abs(rows.getBoundingClientRect().top - place)).toBeLessThan(1);
});
