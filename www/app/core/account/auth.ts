import { api, type CallOptions } from '../api';
import { ls } from '../ls';

/** The name of this device in the list of sessions. */
export function deviceName(agent: string): string {
  if (agent.includes('QuorvexApp')) {
    const model = /Android [\d.]+; ([^;)]*?)(?: Build|\))/.exec(agent)?.[1].trim();
    return `Vantiro · ${model || 'Android'}`;
  }
  const first = (names: [RegExp, string][], otherwise: string) => names.find(([sign]) => sign.test(agent))?.[1] ?? otherwise;
  const browser = first(
    [
      [/YaBrowser/, 'Яндекс Браузер'],
      [/Edg\//, 'Edge'],
      [/Firefox/, 'Firefox'],
      [/Chrome/, 'Chrome'],
    ],
    'Safari',
  );
  const system = first(
    [
      [/Android/, 'Android'],
      [/iPhone|iPad/, 'iOS'],
      [/Windows/, 'Windows'],
      [/Mac OS/, 'macOS'],
    ],
    'Linux',
  );
  return `Веб · ${browser}, ${system}`;
}

const device = deviceName(navigator.userAgent);

/** A step of signing in, up or out: `postAuth('login', …)`. `marks` tell the service which accounts were on this device before. */
export const postAuth = <T>(step: string, body: object = {}, options?: CallOptions): Promise<T> =>
  api.post<T>(`/api/auth/${step}`, { ...body, device, marks: ls.get('device_marks') ?? undefined }, options);
