/*
 * Lets people ask for the verification badge and lets the console decide. A request is a row that
 * `openRequest` gives with a code and no status at first; sending the form fills it in and makes
 * it `pending`, and `decide` ends it. Whether somebody has the badge now is told by `me.verified`,
 * not by old requests, since a new name takes the badge away and leaves the rows.
 */
import { LENGTHS } from '#common/limits';
import type { VerificationState } from '#common/records/verify';
import * as check from '../base/check';
import type { Command } from '../base/commands';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import { tellStaff } from '../duty/counts';
import { birthDate } from '../people/birth';
import { userByName } from '../people/names';
import { takeOut, uploaded } from '../uploads/files';
import { decide, openRequest, steps, type VerificationRow } from './requests';

/** Requests for the verification badge. */

function start(service: Service): void {
  const { db, events, routes } = service;

  routes.on('GET /api/verify', ({ me }): VerificationState => {
    const { status, code } = openRequest(service, me.id);
    // The latest decision. A row that wasn't sent yet is left out too, because comparing its NULL
    // status with `<>` isn't true in SQL.
    const last = db.one<VerificationRow>`
      SELECT * FROM verifications WHERE user_id = ${me.id} AND status <> 'pending' ORDER BY id DESC LIMIT 1`;
    if (me.verified) return { status: 'approved', code, reason: '' };
    // A pending request hides an earlier rejection. If the last decision wasn't a rejection, as
    // after losing the badge with a new name, the state is `none` and one can ask again.
    if (status || last?.status !== 'rejected') return { status: status ?? 'none', code, reason: '' };
    return { status: 'rejected', code, reason: last.reason ?? '' };
  });

  routes.on('POST /api/verify', ({ me, body }) => {
    const request = openRequest(service, me.id);
    if (me.verified) refuse(409, 'Аккаунт уже подтверждён');
    if (request.status === 'pending') refuse(409, 'Заявка уже на проверке');
    const { file } = uploaded(service, body.photo);
    // The virus needs its own check: such an upload keeps the type that the client told, so it can
    // be an image by type while no file was stored. Pictures that can't be measured already fail
    // the check of the type.
    if (file.user_id !== me.id || !file.mime.startsWith('image/') || file.virus) refuse(400, 'Сделайте фото с кодом');
    // The values are worked out in this order before the row changes, so a wrong name or date
    // refuses the request while the photo is still untouched.
    db.change('verifications', request, {
      first_name: check.text(body.first_name, 'Имя', LENGTHS.realName, 1),
      last_name: check.text(body.last_name, 'Фамилия', LENGTHS.realName, 1),
      birth_date: birthDate(body.birth_date) ?? refuse(400, 'Укажите дату рождения'),
      // Only the staff may see the photo.
      photo: takeOut(service, body.photo).url,
      status: 'pending',
      created_at: Date.now(),
    });
    tellStaff(service, 'verify');
  });

  // The badge is for the name, so a new name loses it.
  events.on('me change', ({ me, changes }) => {
    if (changes.name === undefined || changes.name === me.name) return;
    // Changes the object that came with the event, so that the badge goes together with the old
    // name.
    if (me.verified) changes.verified = false;
    // The staff should decide about the new name.
    else if (db.number`SELECT 1 FROM verifications WHERE user_id = ${me.id} AND status = 'pending'`) tellStaff(service, 'verify');
  });
  events.on('leaving', ({ id }) => void db.run`DELETE FROM verifications WHERE user_id = ${id}`);
}

/** Decides the request of the user with this name, from the console. */
function answer(service: Service, name: string, approved: boolean, reason?: string): string {
  const user = userByName(service.db, name);
  const request = user && openRequest(service, user.id);
  // One answer for an unknown name, a request that was never sent and one already decided.
  if (request?.status !== 'pending') return 'Nobody of this name waits for the badge';
  decide(service, request.id, approved, { reason });
  return `${user?.username} ${approved ? 'has the badge' : 'knows why not'}`;
}

/** The person who runs the service can decide requests at the console. */
const commands: Record<string, Command> = {
  verify: {
    usage: 'verify anya',
    about: 'gives anya the badge that she has asked for',
    run: (service, name) => answer(service, name, true),
  },
  decline: {
    usage: 'decline anya why',
    about: 'turns her request down',
    // The reason comes as separate words: `decline anya blurred photo` gives "blurred photo", and
    // no words give an empty reason.
    run: (service, name, ...why) => answer(service, name, false, why.join(' ')),
  },
};

export default { needs: ['auth', 'people', 'uploads'], steps, start, commands } satisfies Area;
