/*
 * Starts the parts of signing in and managing an account, and describes the area to the service.
 * Signing in and signing up get the same `Codes`, so both count tries in one place.
 */
import type { Area, Service } from '../base/service';
import { ownAccount } from './account';
import { goneFaces } from './closing';
import { Codes, SECURITY } from './codes';
import { devices } from './devices';
import { ownAddress } from './email';
import { seedAccess } from './seed';
import { signingIn } from './signin';
import { signingUp } from './signup';
import { steps } from './tables';
import { Tries } from './tries';
import { secondFactor } from './twofactor';

function start(service: Service): void {
  devices(service);
  ownAccount(service);
  goneFaces(service);
  ownAddress(service);
  const codes = new Codes(service, secondFactor(service), new Tries(service));
  signingIn(service, codes);
  signingUp(service, codes);
}

/**
 * `Codes` looks up the account in `bots` by its username to post login codes, and relies on
 * finding it.
 */
export default {
  needs: ['people'],
  steps,
  start,
  seed: seedAccess,
  bots: [SECURITY],
  sealed: {
    table: 'authenticators',
    column: 'secret',
    // Without the key, mailed codes replace the authenticator.
    renew(db) {
      db.run`DELETE FROM authenticators`;
      db.run`DELETE FROM backup_codes`;
    },
  },
} satisfies Area;
