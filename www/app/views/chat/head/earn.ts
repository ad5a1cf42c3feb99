import { api } from '#core/api';
import { after } from '#core/async';
import { bus } from '#core/bus';
import { h, html } from '#kit/html';
import type { ChatView } from '../view';

/** In the service's shared earning chat, every reward floats up over the page. */
export async function watchEarnings(view: ChatView): Promise<void> {
  const { el, signal } = view;
  try {
    await api.get('/api/earn', { signal });
  } catch {
    return;
  }
  bus.on(
    'ws:earn',
    ({ amount }) => {
      const label = h(html`<div class="earned">+${amount.toLocaleString('ru-RU')} ₽</div>`);
      el.append(label);
      after(1600, () => label.remove());
    },
    { signal },
  );
}
