import { ring } from '#components/ring';
import { lockCfg } from '#core/account/applock';
import { state } from '#core/state';
import { each, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';

/** What the page knows about the account and this device. */
export interface Protection {
  twofa: boolean;
  /** Undefined if the service didn't answer. */
  codesLeft?: number;
  /** Undefined if the service didn't answer. */
  secretChats?: boolean;
}

interface Check {
  label: string;
  /** Undefined while it isn't known. */
  passed?: boolean;
  /** The action that fixes the problem. */
  act?: string;
}

export const checksOf = ({ twofa, secretChats }: Protection): Check[] => [
  // The service refuses weak passwords.
  { label: 'Сложный пароль', passed: true },
  { label: 'Почта подтверждена', passed: !!state.me?.email_verified },
  { label: 'Двухэтапный вход', passed: twofa, act: 'twofa' },
  { label: 'Код-пароль на приложение', passed: !!lockCfg(), act: 'lock' },
  { label: 'Секретные чаты со сквозным шифрованием', passed: secretChats },
];

const levelOf = (percent: number): [word: string, colour: string] =>
  percent >= 80 ? ['Высокий', '#34c759'] : percent >= 50 ? ['Средний', '#ff9f0a'] : ['Низкий', '#ff453a'];

/** The security of the account as a percentage, with its checks. */
export function score(protection: Protection): Html {
  const checks = checksOf(protection);
  const passed = checks.filter((check) => check.passed).length;
  const percent = Math.round((100 * passed) / checks.length);
  const [word, colour] = levelOf(percent);
  const parts = checks.map((_, at) => ({ share: 1 / checks.length, rest: at >= passed }));
  return html`
    <div class="sec-score" style="--c:${colour}">
      ${ring(parts, html`${icon('shield', 28)}<b>${percent}%</b>`)}
      <span>Уровень защиты</span><b class="sec-level">${word}</b>
      <p>Пароли хранятся в зашифрованном виде, подбор блокируется автоматически, а при атаке на аккаунт вход с нового устройства требует код.</p>
    </div>
    <div class="list">${each(
      checks,
      ({ label, passed, act }) => html`
        <div class="item sec-check${passed && ' passed'}">
          ${icon(passed ? 'check' : passed === false ? 'close' : 'clock')}<span class="grow">${label}<span class="unseen">${passed ? ': да' : passed === false ? ': нет' : ': неизвестно'}</span></span>
          ${passed === false && act && html`<button type="button" class="btn small primary" data-act="${act}" data-id="check" aria-label="Включить: ${label}">Включить</button>`}
        </div>`,
    )}</div>`;
}
