import { ls } from '#core/ls';
import { onMainDomain, SERVER } from '#core/net/servers';
import { type Measurement, regionInfo } from '#core/people/regions';
import { type Html, html } from '#kit/html';
import { icon } from '#kit/icons';

type Region = Pick<Measurement, 'url' | 'region' | 'region_name'>;

const FLAGS: Record<string, string> = { RU: '🇷🇺', EU: '🇪🇺' };

const withoutScheme = (url: string): string => url.replace(/^\w+:\/\//, '');

/** A region may have several addresses, but is listed once. */
const keyOf = ({ region, url }: Region): string => region || url;

const nameOf = ({ region_name, region, url }: Region): string => region_name || region || withoutScheme(url);

/** The region of a server that doesn't name its own. */
function guess(url: string): Region {
  if (onMainDomain(url)) return { url, region: 'RU', region_name: 'Россия' };
  if (/^\w+:\/\/eu\./.test(url)) return { url, region: 'EU', region_name: 'Европа' };
  return { url, region: '', region_name: '' };
}

const flag = ({ region }: Region): Html => html`<span class="tile proxy-flag">${FLAGS[region] ?? '🌍'}</span>`;

/** The first server of each region that isn't in `seen`. */
const firstOfEach = <P extends Region>(places: P[], seen: Set<string>): P[] =>
  places.filter((place) => !seen.has(keyOf(place)) && !!seen.add(keyOf(place)));

/** The row of a region. */
const choice = (url: string, front: Html, name: string, about: string, chosen: boolean): Html => html`
  <button type="button" class="item" data-act="region" data-id="${url}" aria-pressed="${chosen}">
    ${front}<span class="grow">${name}<small>${about}</small></span>${chosen && html`<span class="proxy-chosen">${icon('check')}</span>`}
  </button>`;

/** The regions by their response time, below the choice "automatic". */
export function regionRows(): Html {
  const { list, failed, current } = regionInfo;
  const pin = ls.get<string | null>('server_pin');
  const keyAt = (url: string | null) => keyOf(list.find((entry) => entry.url === url) ?? guess(url ?? ''));
  const seen = new Set<string>();
  const answering = firstOfEach(list, seen);
  const silent = firstOfEach(failed.map(guess), seen);
  const now = current
    ? `Сейчас: ${[nameOf(current), current.ms && `${current.ms} мс`].filter(Boolean).join(' · ')}`
    : 'Ближайший сервер выбирается сам';
  return html`
    ${choice('', html`<span class="tile orange">${icon('bolt', 20)}</span>`, 'Автоматически', now, !pin)}
    ${answering.map((place) => {
      const here = keyOf(place) === keyAt(SERVER);
      return choice(
        place.url,
        flag(place),
        nameOf(place),
        `${place.ms} мс${here ? ' · подключено' : ''}`,
        !!pin && keyOf(place) === keyAt(pin),
      );
    })}
    ${silent.map((place) => html`<div class="item">${flag(place)}<span class="grow">${nameOf(place)}<small class="proxy-silent">нет ответа</small></span></div>`)}
    ${!answering.length && !silent.length && html`<div class="item"><span class="grow">Проверяем серверы…</span></div>`}`;
}
