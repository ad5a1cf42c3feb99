/*
 * Checks which hosts are found in a text, whether linked, merely typed, put in code or disguised
 * by a username, a label or a number.
 */
import { expect, test } from 'vitest';
import { sitesIn } from './links';

// Both lists are sorted, so the order doesn't matter, but repeated hosts have to be found as often
// as they occur.
test.each([
  ['https://example.org/a?b, www.example.org', ['example.org', 'example.org']],
  // The part before the at sign is a username, not the host.
  ['https://example.org@evil.example/x', ['evil.example']],
  ['https://evil.example\\@example.org', ['evil.example']],
  ['http://2130706433/ http://1.2.3.4:80 http://[::1]/a', ['127.0.0.1', '1.2.3.4', '[::1]']],
  ['[example.org](https://evil.example)', ['evil.example', 'example.org']],
  ['**https://Пример.рф**', ['xn--e1afmkfd.xn--p1ai']],
  ['`evil.example` и (evil.example/x)', ['evil.example', 'evil.example']],
  ['http://%', ['']],
  ['Пишите на anna@example.org, в 10.30. Или т.д.', []],
])('%s', (text, hosts) =>
  expect(
    sitesIn(text)
      .map(({ host }) => host)
      .sort(),
  ).toEqual(hosts.sort()),
);
