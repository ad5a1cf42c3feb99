import type { HealthInfo } from '#common/types';
import { bus } from '../bus';
import { ls } from '../ls';
import { allServers, askHealth, holdingServer, keepMirrors, mainSite, SERVER, setServer } from '../net/servers';
import { inApp } from '../platform';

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

/** Measures the time to a server's answer in ms. Null when it doesn't answer in time. */
export async function ping(url: string, within = 6000): Promise<{ info: HealthInfo; ms: number } | null> {
  const start = performance.now();
  const info = await askHealth(url, within, `?r=${Math.random().toString(36).slice(2, 7)}`);
  return info?.ok ? { info, ms: Math.round(performance.now() - start) } : null;
}

const measure = async (url: string): Promise<Measurement | null> => {
  const first = await ping(url, 4000);
  if (!first) return null;
  const second = await ping(url, 4000);
  const { region = '', region_name = '', mirrors } = first.info;
  return { url, ms: Math.min(first.ms, second?.ms ?? first.ms), region, region_name, mirrors };
};

/** Chooses among measurements, fastest first: the pinned server if it answers, or another region if it is clearly faster. */
export function chooseRegion(list: Measurement[], server: string, pin: string | null): Measurement {
  const best = list[0];
  const current = list.find((entry) => entry.url === server);
  if (pin) return list.find((entry) => entry.url === pin) ?? best;
  if (!current) return best;
  const faster = best.region !== current.region && best.ms < current.ms * 0.75 && current.ms - best.ms > 35;
  return faster ? best : current;
}

/** On any other address, the page stays with the server that it came from. */
const mayMove = inApp || mainSite;

/** Measures all servers and changes to a clearly faster region. Returns the new server, or null. */
export async function pickRegion({ force = false } = {}): Promise<Measurement | null> {
  if (holdingServer.size && !force) return null;
  const servers = mayMove ? allServers() : [SERVER];
  const measured = await Promise.all(servers.map(measure));
  regionInfo.failed = servers.filter((_, i) => !measured[i]);
  regionInfo.checkedAt = Date.now();
  const list = measured.filter((entry) => entry !== null);
  list.forEach(keepMirrors);
  regionInfo.list = list.sort((a, b) => a.ms - b.ms);
  // A call may have begun during the measurement.
  if (!list.length || (holdingServer.size && !force)) return null;
  const target = chooseRegion(list, SERVER, ls.get('server_pin'));
  regionInfo.current = target;
  ls.set('server_info', target);
  if (target.url === SERVER) return null;
  setServer(target.url);
  return target;
}

export const pinRegion = (address?: string | null): void => (address ? ls.set('server_pin', address) : ls.del('server_pin'));

let timing = false;

export function startRegionPicker(): void {
  if (timing || !mayMove) return;
  timing = true;
  const run = async () => {
    const moved = await pickRegion().catch(() => null);
    if (moved) bus.emit('region:changed', moved);
  };
  void run();
  setInterval(run, 1_800_000);
}
