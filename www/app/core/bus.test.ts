/*
 * Tests event delivery through `bus`, and stored values through `ls`, with the page's own console
 * and localStorage.
 */
import { expect, test, vi } from 'vitest';
import { bus } from './bus';
import { ls } from './ls';

test('handlers run in order, a failing one stops nobody, a removed one is silent', () => {
  const ran: string[] = [];
  const reported = vi.spyOn(console, 'error').mockImplementation(() => {});
  const owner = new AbortController();
  bus.on('typing', () => {
    ran.push('first');
    owner.abort();
    throw new Error('broken');
  });
  // The first handler aborts this signal during the emit. A set entry deleted before the loop
  // reaches it is skipped.
  bus.on('typing', () => ran.push('gone'), owner);
  const last = () => ran.push('last');
  bus.on('typing', last);
  // Handlers sit in a set, so this adds nothing, and one `off` removes it.
  const off = bus.on('typing', last);
  bus.emit('typing', 1);
  expect(ran).toEqual(['first', 'last']);
  expect(reported).toHaveBeenCalledWith(expect.stringContaining('typing'), expect.any(Error));
  off();
  bus.emit('typing', 1);
  expect(ran).toEqual(['first', 'last', 'first']);
  reported.mockRestore();
});

test('stored values: what cannot be read gives the fallback, what cannot be written changes nothing', () => {
  expect(ls.get('x', 'none')).toBe('none');
  ls.set('x', null);
  expect(ls.get('x', 'none')).toBeNull();
  localStorage.setItem('qx_x', '{broken');
  expect(ls.get('x', 'none')).toBe('none');
  ls.set('x', 1);
  // Six million characters exceed the usual localStorage quota, so 1 stays.
  ls.set('x', 'a'.repeat(6_000_000));
  expect(ls.get('x')).toBe(1);
  ls.del('x');
  expect(ls.get('x')).toBeNull();
});
