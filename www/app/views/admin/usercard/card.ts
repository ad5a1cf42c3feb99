import type { AdminUserCard } from '#common/records/admin';
import { api } from '#core/api';
import { after, latest } from '#core/async';
import { resender } from '#core/net/resend';
import { type Act, busy, onActs, showError } from '#kit/actions';
import { openOverlay } from '#kit/overlays';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import type { Tab } from '../tab';
import { ACTS } from './acts';
import { content } from './content';

/** The card that was asked for last: one that comes later than it isn't shown. */
const begin = latest();

const pathOf = (id: number): string => `/api/admin/users/${id}`;

/** All about an account, and what can be done with it. `reload` brings the list behind it up to date after a change. */
export async function userCard(id: number, tab: Tab, reload: () => void): Promise<void> {
  const current = begin();
  // A step back takes back the tap alone.
  const waits = openOverlay(() => {
    begin();
    waits();
  });
  const user = await api.get<AdminUserCard>(pathOf(id), { signal: tab.signal }).finally(waits);
  if (current() && !tab.signal.aborted) new UserCard(user, tab, reload);
}

/** A card that is open. */
export class UserCard {
  readonly path: string;
  /** Fires when it closes. */
  readonly signal: AbortSignal;
  readonly close: () => void;
  private resend = resender();
  /** How many of its acts are on their way, or still ask something. */
  private running = 0;
  private stale = false;

  constructor(
    readonly user: AdminUserCard,
    readonly tab: Tab,
    private reload: () => void,
  ) {
    this.path = pathOf(user.id);
    const { body, close, signal } = sheet({ title: 'Пользователь', full: true, body: content(user) });
    this.signal = signal;
    this.close = close;
    const acts = Object.entries(ACTS).map(([name, act]): [string, Act] => [name, (button) => void this.run(() => act(this, button))]);
    onActs(body, Object.fromEntries(acts));
  }

  /** Sends an order, with the same key however often it is tried. */
  send<T>(path: string, order: object): Promise<T> {
    return this.resend([path, order], (key) => api.post<T>(path, { ...order, key }));
  }

  /** Changes something of the account, once. */
  change(button: HTMLElement, what: string, order: object, said: string): Promise<void> {
    return busy(button, async () => {
      await this.send(`${this.path}/${what}`, order);
      this.changed(said);
    });
  }

  /** Something is another now than on the card. */
  changed(said: string): void {
    toast(said);
    this.reload();
    this.stale = true;
  }

  private async run(act: () => unknown): Promise<void> {
    this.running++;
    try {
      await act();
    } finally {
      this.running--;
      this.renew();
    }
  }

  /** The card comes again with what has changed, unless the reader has left it or goes on in it. */
  private renew(): void {
    if (!this.stale || this.running || this.signal.aborted) return;
    this.close();
    // Another user's card may have been opened by then.
    const wanted = begin();
    const { user, tab, reload } = this;
    after(350, () => wanted() && void userCard(user.id, tab, reload).catch(showError), tab.signal);
  }
}
