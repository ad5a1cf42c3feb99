/*
 * Times the health answers of the known servers and moves to another one when the pin or a clear
 * gain in speed asks for it. A round sorts the answers by time, lets `chooseRegion` decide, and
 * stores the choice under `server_info`, from which `regionInfo.current` starts at the next load.
 * Rounds of the timer announce a move as `region:changed`; other callers of `pickRegion` only get
 * it returned.
 */
import { bus } from './bus';
import { ls } from './ls';
import { inApp } from './platform';
import { allServers, askHealth, holdingServer, keepMirrors, mainSite, SERVER, setServer } from './servers';

export interface Measurement {
  url: string;
  ms: number;
  region: string;
  region_name: string;
  mirrors?: string[];
}

export const regionInfo = {
  current: ls.get<Measurement | null>('server_info'),
  list: [] as Measurement[],
  failed: [] as string[],
  checkedAt: 0,
};

const measure = async (url: string): Promise<Measurement | null> => {
  const probe = async () => {
    const start = performance.now();
    const info = await askHealth(url, 4000, `?r=${Math.random().toString(36).slice(2, 7)}`);
    return info?.ok ? { info, ms: performance.now() - start } : null;
  };
  const first = await probe();
  if (!first) return null;
  // The first request may also pay for the connection, so the smaller time counts: 180 ms, then 90
  // ms, gives 90. If the second fails, the first stands.
  const second = await probe();
  const { region = '', region_name = '', mirrors } = first.info;
  return { url, ms: Math.round(Math.min(first.ms, second?.ms ?? first.ms)), region, region_name, mirrors };
};

/** Picks from measurements, fastest first: the pin when it answers; another region only when it is clearly faster. */
export function chooseRegion(list: Measurement[], server: string, pin: string | null): Measurement {
  const best = list[0];
  const current = list.find((entry) => entry.url === server);
  // A pin without an answer gives way to the fastest server, skipping the comparison below.
  if (pin) return list.find((entry) => entry.url === pin) ?? best;
  if (!current) return best;
  // Both margins must hold, against needless moves: from 200 ms, 140 is enough; from 100 ms, 70
  // isn't, as it saves only 30.
  const faster = best.region !== current.region && best.ms < current.ms * 0.75 && current.ms - best.ms > 35;
  return faster ? best : current;
}

/** Measures all servers and moves to a clearly faster region; answers the new one when it moved. */
export async function pickRegion({ force = false } = {}): Promise<Measurement | null> {
  if (!inApp && !mainSite) return null;
  if (holdingServer.size && !force) return null;
  const servers = allServers();
  const measured = await Promise.all(servers.map(measure));
  // `measured` still has the order of `servers` here, so the indexes match.
  regionInfo.failed = servers.filter((_, i) => !measured[i]);
  regionInfo.checkedAt = Date.now();
  const list = measured.filter((entry) => entry !== null);
  list.forEach(keepMirrors);
  regionInfo.list = list.sort((a, b) => a.ms - b.ms);
  // Without any answer, the earlier choice stays, in memory and in storage.
  if (!list.length) return null;
  const target = chooseRegion(list, SERVER, ls.get('server_pin'));
  regionInfo.current = target;
  ls.set('server_info', target);
  if (target.url === SERVER) return null;
  setServer(target.url);
  return target;
}

export const pinRegion = (address?: string | null): void => (address ? ls.set('server_pin', address) : ls.del('server_pin'));

let timing = false;

/** Looks for a faster region now and then every half hour. */
export function startRegionPicker(): void {
  if (timing) return;
  timing = true;
  const run = async () => {
    // A failed round counts as no move, and the next one still comes.
    const moved = await pickRegion().catch(() => null);
    if (moved) bus.emit('region:changed', moved);
  };
  void run();
  setInterval(run, 1_800_000);
}
