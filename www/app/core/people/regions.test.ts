/*
 * Builds measured servers by hand and checks which one is chosen, so no network is involved; the
 * rows sit close to the two limits, a quarter and 35 ms.
 */
import { expect, test } from 'vitest';
import { chooseRegion, type Measurement } from './regions';

const at = (url: string, region: string, ms: number): Measurement => ({ url, region, ms, region_name: region });

test.each<[string, number | null, [string, number], string]>([
  ['not a quarter faster', 100, ['eu', 76], 'here'],
  ['clearly faster', 200, ['eu', 140], 'there'],
  ['clearly faster', 100, ['eu', 60], 'there'],
  ['36 ms faster', 40, ['eu', 4], 'there'],
  ['only 34 ms faster', 40, ['eu', 6], 'here'],
  ['the same region', 200, ['ru', 20], 'here'],
  ['this one is silent', null, ['eu', 900], 'there'],
])('%s: from %s ms to %o it is %s', (_, ms, [region, other], choice) => {
  // The choice takes the first entry as the fastest, hence the sort. With null, "here" is left out
  // like a server that didn't answer.
  const list = [at('there', region, other), ...(ms ? [at('here', 'ru', ms)] : [])].sort((a, b) => a.ms - b.ms);
  expect(chooseRegion(list, 'here', null).url).toBe(choice);
});

test('a pinned address wins whenever it answers', () => {
  const list = [at('fast', 'eu', 10), at('here', 'ru', 20), at('pinned', 'ru', 900)];
  expect(chooseRegion(list, 'here', 'pinned').url).toBe('pinned');
  // Without a pin, a gain of 10 ms would keep "here".
  expect(chooseRegion(list, 'here', 'silent').url).toBe('fast');
});
