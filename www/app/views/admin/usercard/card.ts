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

/** Only the card that was requested last opens. */
const begin = latest();

const pathOf = (id: number): string => `/api/admin/users/${id}`;

/** Opens the card of an account. `reload` updates the list behind it after a change. */
export async function userCard(id: number, tab: Tab, reload: () => void): Promise<void> {
  const current = begin();
  // A step back while the card is loading only cancels it.
  const waits = openOverlay(() => {
    begin();
    waits();
  });
  const user = await api.get<AdminUserCard>(pathOf(id), { signal: tab.signal }).finally(waits);
  if (current() && !tab.signal.aborted) new UserCard(user, tab, reload);
}

/** An open card. */
export class UserCard {
  readonly path: string;
  readonly signal: AbortSignal;
  readonly close: () => void;
  private resend = resender();
  /** The number of actions that are running or have an open dialog. */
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

  /** Sends a request that may be repeated: the same order keeps its key. */
  send<T>(path: string, order: object): Promise<T> {
    return this.resend([path, order], (key) => api.post<T>(path, { ...order, key }));
  }

  /** Changes the account and shows a toast. */
  change(button: HTMLElement, what: string, order: object, said: string): Promise<void> {
    return busy(button, async () => {
      await this.send(`${this.path}/${what}`, order);
      this.changed(said);
    });
  }

  /** The data on the card is outdated after a change. */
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

  /** Opens the card again with the new data, unless it was closed or another action is running. */
  private renew(): void {
    if (!this.stale || this.running || this.signal.aborted) return;
    this.close();
    // Another card may have been opened meanwhile.
    const wanted = begin();
    const { user, tab, reload } = this;
    after(350, () => wanted() && void userCard(user.id, tab, reload).catch(showError), tab.signal);
  }
}
