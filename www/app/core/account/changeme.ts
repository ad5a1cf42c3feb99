import { RULES } from '#common/people/privacy';
import { SWITCHES } from '#common/people/switches';
import type { Me, PrivacySettings } from '#common/types';
import { api } from '../api';
import { state } from '../state';
import { inTurn, wish, wished } from '../wishes';
import { keepMe } from './me';

/** Keeps the answers to changes of `state.me` in the order of the changes, since each brings the whole record. */
export const keepNext = (ask: () => Promise<Me>): Promise<void> => inTurn('me', async () => keepMe(await ask()));

export const changeMe = (changes: object): Promise<void> => keepNext(() => api.patch<Me>('/api/me', changes));

const privacyOf = (key: string): string => `privacy ${key}`;

/** The user's privacy settings, with changes that the service hasn't confirmed yet. */
export function privacyNow(): PrivacySettings {
  const privacy = state.me?.privacy ?? {};
  const keys = [...RULES, ...SWITCHES];
  return { ...privacy, ...Object.fromEntries(keys.map((key) => [key, wished(privacyOf(key), privacy[key])])) };
}

/** Changes one privacy setting. `show` draws what `privacyNow` returns. */
export const setPrivacy = <K extends keyof PrivacySettings>(key: K, to: PrivacySettings[K], show: () => void): Promise<void> =>
  wish(privacyOf(key), { from: state.me?.privacy?.[key], to, send: () => changeMe({ privacy: { [key]: to } }), show });
