import { hero } from '#components/hero';
import { subPage } from '#components/subpage';
import { after, latest } from '#core/async';
import { bus } from '#core/bus';
import { ls } from '#core/ls';
import { SERVER } from '#core/net/servers';
import { pickRegion, ping, pinRegion } from '#core/people/regions';
import { promptDlg } from '#kit/dialog';
import { type Html, html } from '#kit/html';
import { row } from '#kit/rows';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { parseProxy } from './address';
import { canProxy, proxyNow, setProxy } from './proxy';
import { regionRows } from './regions';
import './proxy.css';

/** How long a server may take to answer through the proxy, in ms. */
const THROUGH_PROXY = 8000;

const TEST = 'Пинг до сервера через прокси';

/** The instructions for browsers, where the application can't set a proxy. */
const ELSEWHERE = /iPhone|iPad|Mac/.test(navigator.userAgent)
  ? 'На iPhone прокси настраивается в системе: Настройки → Wi‑Fi → (i) → Прокси, либо через VPN-приложение.'
  : 'В браузере прокси задаётся в настройках браузера или системы (или через VPN). В приложениях Vantiro для Android и Windows прокси можно включить прямо здесь.';

function proxyRows(tested: string): Html {
  const proxy = proxyNow();
  return html`
    <div class="list">
      ${row('proxy', proxy ? 'Прокси включён' : 'Добавить прокси', {
        icon: 'shield',
        tint: proxy ? 'green' : 'grey',
        sub: proxy || 'SOCKS5 или HTTP: адрес и порт',
        value: !!proxy && html`<i class="proxy-on"></i>`,
      })}
      ${!!proxy && row('test', 'Проверить соединение', { icon: 'bolt', tint: 'orange', sub: tested })}
      ${!!proxy && row('off', 'Отключить прокси', { icon: 'close', tint: 'red', danger: true })}
    </div>
    <p class="note">Прокси применяется ко всему трафику приложения: сообщениям, файлам, звонкам через сервер и фоновым уведомлениям.</p>`;
}

export function proxyPage(): void {
  let tested = TEST;
  let measuring = false;
  const begin = latest();

  const render = () => html`
    ${hero('globe', 'blue', 'Если мессенджер не открывается из‑за блокировок — включите прокси или выберите другой регион.')}
    <h2 class="section">Регион сервера</h2>
    <div class="list">
      ${regionRows()}
      ${row('ping', 'Проверить пинг', { icon: 'refresh', tint: 'grey', sub: measuring ? 'Проверяем…' : 'Замерить скорость до всех серверов' })}
    </div>
    <p class="note">Приложение само подключается к самому быстрому серверу — в России или в Европе. Данные одни и те же: все чаты и контакты на месте.</p>
    <h2 class="section">Прокси</h2>
    ${canProxy() ? proxyRows(tested) : html`<p class="note">${ELSEWHERE}</p>`}`;

  const { draw, signal } = subPage('Прокси и зеркала', render, {
    region: ({ dataset }) => void choose(dataset.id ?? ''),
    async ping() {
      if (measuring) return;
      measuring = true;
      draw();
      await measure(true);
      measuring = false;
      if (!signal.aborted) draw();
    },
    proxy: () => void askProxy(),
    async test() {
      if (tested === 'Проверяем…') return;
      tested = 'Проверяем…';
      draw();
      const answer = await ping(SERVER, THROUGH_PROXY);
      tested = answer ? `Работает · ${answer.ms} мс` : 'Нет ответа — попробуйте другой прокси';
      if (!signal.aborted) draw();
    },
    off() {
      setProxy('');
      toast('Прокси отключён');
      draw();
    },
  });

  /** Measures the servers. If another one is faster, the realtime connection moves there. */
  async function measure(force = false): Promise<void> {
    const moved = await pickRegion({ force });
    if (moved) bus.emit('region:changed', moved);
    if (!signal.aborted) draw();
  }

  /** Uses this server from now on. Without an address, the fastest one is used. */
  async function choose(address: string): Promise<void> {
    const before = ls.get<string | null>('server_pin');
    const current = begin();
    pinRegion(address);
    draw();
    await measure(true);
    if (!current()) return;
    if (!address || SERVER === address) return void toast(address ? 'Регион выбран' : 'Регион выбирается автоматически');
    // The server has stopped answering since it was measured.
    pinRegion(before);
    toast('Нет ответа — попробуйте другой регион');
    if (!signal.aborted) draw();
  }

  async function askProxy(): Promise<void> {
    const typed = await promptDlg('Прокси', proxyNow(), 'socks5://10.20.30.40:1080');
    if (typed === null) return;
    const address = typed && parseProxy(typed);
    if (address === null) return void toast('Формат: socks5://адрес:порт или http://адрес:порт');
    setProxy(address);
    tested = TEST;
    draw();
    if (!address) return;
    haptic(15);
    toast('Прокси включён');
    after(600, () => void tryProxy(), signal);
  }

  async function tryProxy(): Promise<void> {
    const answer = await ping(SERVER, THROUGH_PROXY);
    toast(answer ? `Сервер доступен через прокси · ${answer.ms} мс` : 'Сервер не отвечает через этот прокси');
  }

  void measure();
}
