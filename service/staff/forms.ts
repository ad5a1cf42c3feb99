/*
 * Turns a table of settings forms into a GET and a POST route for each. GET answers with the
 * current values under the form's field names. POST lays the body over those values with merged,
 * hands the result to changeSettings under the setting names, and answers with values read anew.
 * No values are kept here between requests.
 */
import { merged } from '../base/merged';
import type { Service } from '../base/service';
import { changeSettings, setting } from '../duty/settings';
import { mailSettings } from '../mail/letter';

type Wanted = Parameters<typeof changeSettings>[3];
type Names = Record<string, keyof Wanted>;

/**
 * For forms whose fields bear the names of their settings; N makes the compiler refuse a name that
 * is no key of Wanted.
 */
const same = <N extends keyof Wanted>(...names: N[]): Names => Object.fromEntries(names.map((name) => [name, name]));

/** Forms of the panel that only change settings: their path, the action in the log, and the setting behind each field. */
const FORMS: [path: string, action: Parameters<typeof changeSettings>[2], Names][] = [
  ['boost-price', 'prices', { price: 'vote_price', days: 'vote_days', max: 'vote_most' }],
  ['emoji-fee', 'prices', { fee: 'pack_fee' }],
  ['chat-sale-fee', 'prices', { fee: 'chat_fee' }],
  ['fees', 'prices', { content_fee: 'content_fee' }],
  ['security', 'security_settings', same('captcha_enabled', 'reg_per_ip', 'spam_burst', 'spam_repeat', 'spam_ban_strikes')],
  [
    'settings',
    'settings',
    same(
      ...(['earn_enabled', 'earn_rate', 'earn_daily_cap', 'earn_cooldown', 'earn_min_len'] as const),
      ...(['withdraw_min', 'withdraw_verified', 'ref_reward', 'ref_min_msgs'] as const),
    ),
  ],
];

export function forms(service: Service): void {
  for (const [path, action, names] of FORMS) {
    const fields = Object.entries(names);
    const now = () => Object.fromEntries(fields.map(([field, name]) => [field, setting(service, name)]));
    service.routes.on(`GET /api/admin/${path}`, () => ({ ...now(), ...(path === 'settings' && { mail: mailSettings(service) }) }));
    service.routes.on(`POST /api/admin/${path}`, ({ me, body }) => {
      // Merging comes before renaming, because the body and now() both use field names: price
      // becomes vote_price in the next step.
      const wanted = merged(body, now());
      changeSettings(service, me, action, Object.fromEntries(fields.map(([field, name]) => [name, wanted[field]])));
      return now();
    });
  }
}
