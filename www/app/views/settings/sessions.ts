/*
 * Shows the devices signed in to the account and lets the user end one session, end the others
 * together, or add a device by scanning a QR code. The remote list loads /api/sessions, keeps the
 * answer in sessions and draws it; the tap handlers look a session up there by id. After a change
 * the list is loaded again instead of being edited locally, so what is shown comes from the
 * service.
 */
import { ago } from '#common/format';
import type { DeviceSession } from '#common/records/settings';
import { api } from '#core/api';
import { after } from '#core/async';
import { bus } from '#core/bus';
import { all, record, text, time } from '#core/records';
import { busy, onActs } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { $, each, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page } from '#kit/pages';
import { remote } from '#kit/remote';
import { toast } from '#kit/toast';
import { scanAndConfirm } from '#screens';
import './settings.css';

/**
 * Describes the expected answer, an array of session records with their field types and fallback
 * values. It is passed with the request so that the drawing code can rely on the shape.
 */
const answer = all(record<DeviceSession>({ device: text, ip: text, last_active: time }, ['id'], { device: '', ip: '', last_active: 0 }));

/**
 * Shared by the row and the confirmation dialog, so a session with an empty device name is called
 * the same in both.
 */
const nameOf = ({ device }: DeviceSession): string => device || 'Устройство';

function deviceRow(session: DeviceSession): Html {
  const { id, device, ip, last_active, current } = session;
  // The test is a search anywhere in the name: "Android 14" gets the ghost, "Веб · c" the globe.
  const sign = icon(/Vantiro|Android/.test(device) ? 'ghost' : 'globe', 20);
  const when = current ? 'Это устройство · в сети' : `Активность: ${ago(last_active)}`;
  const about = html`
    <span class="tile ${current && 'green'}">${sign}</span>
    <span class="grow"><span class="name">${nameOf(session)}</span><small>${when}${ip && ` · ${ip}`}</small></span>`;
  // The current device is a plain block without an action, so a tap on it can't sign the user out
  // by accident. Other sessions are buttons with the id that end() reads.
  return current
    ? html`<div class="item">${about}</div>`
    : html`<button type="button" class="item" data-act="end" data-id="${id}">${about}</button>`;
}

function content(sessions: readonly DeviceSession[]): Html {
  const current = sessions.find((session) => session.current);
  const others = sessions.filter((session) => !session.current);
  return html`
    <h2 class="section">Это устройство</h2>
    <div class="list">${current && deviceRow(current)}</div>
    ${
      others.length
        ? html`
          <button type="button" class="btn danger wide set-after" data-act="others">${icon('logout', 20)}Завершить все другие сеансы</button>
          <h2 class="section">Активные сеансы<span>${others.length}</span></h2>
          <div class="list">${each(others, deviceRow)}</div>
          <p class="note">Нажмите на сеанс, чтобы завершить его.</p>`
        : html`<p class="note">Других активных сеансов нет.</p>`
    }`;
}

/** The page with the signed-in devices. New ones are added by QR code, others can be signed out. */
export function sessionsPage(): void {
  const { el, signal } = page({
    title: 'Устройства',
    body: html`
      <div class="page-body">
        <button type="button" class="btn primary wide set-scan" data-act="scan">${icon('qr', 22)}<span>Подключить устройство по <span class="set-whole">QR-коду</span></span></button>
        <p class="note">Откройте веб-версию или программу Vantiro для Windows и отсканируйте QR-код с экрана.</p>
        <div class="set-devices"></div>
      </div>`,
  });
  // The sessions last drawn, so that a tapped row is looked up in the same list the user sees.
  let sessions: DeviceSession[] = [];
  const list = remote<DeviceSession[]>($('.set-devices', el)!, {
    load: () => api.get('/api/sessions', { as: answer, signal }),
    draw(answer) {
      sessions = answer;
      return content(sessions);
    },
    signal,
  });

  bus.on('resync', () => void list.reload(), { signal });
  onActs(el, {
    async scan(button) {
      await busy(button, scanAndConfirm);
      // The other device signs in shortly after the confirmation.
      after(800, () => void list.reload(), signal);
    },
    async end(row) {
      // Dataset values are strings, hence the String() on the id. No match means the row is out of
      // date, and nothing is asked or sent.
      const session = sessions.find(({ id }) => String(id) === row.dataset.id);
      if (!session || !(await confirmDlg('Завершить сеанс?', nameOf(session), 'Завершить', true))) return;
      await busy(row, async () => {
        // An id may contain characters with a meaning in a path: "a/b" is sent as "a%2Fb" and
        // stays one segment.
        await api.del(`/api/sessions/${encodeURIComponent(session.id)}`);
        // Stands inside busy(), so the row stays busy until the new list has arrived. If the
        // deletion throws, this isn't reached and the session stays listed.
        await list.reload();
      });
    },
    async others(button) {
      if (!(await confirmDlg('Завершить все другие сеансы?', 'На других устройствах нужно будет войти заново.', 'Завершить', true))) return;
      await busy(button, async () => {
        // The number in the toast is the service's own count, which may differ from the list on
        // screen if sessions came or went meanwhile.
        const { terminated } = await api.post<{ terminated: number }>('/api/sessions/terminate-others');
        toast(`Завершено сеансов: ${terminated}`);
        await list.reload();
      });
    },
  });
}
