/*
 * Checks what `phone` tells the native application when calls overlap, by logging each native call
 * as a line of text.
 */
import { expect, onTestFinished, test } from 'vitest';
import { seal } from '#core/account/seal';
import { phone } from './phone';

test('the phone goes on showing the call that goes on', () => {
  const log: string[] = [];
  const note =
    (name: string) =>
    (...args: unknown[]) =>
      log.push([name, ...args].join(' '));
  window.QuorvexNative = { incomingCall: note('ring'), callStarted: note('start'), callEnded: note('end'), setSpeaker: note('speaker') };
  onTestFinished(() => void delete window.QuorvexNative);
  const told = (act: () => void) => {
    act();
    // Empties the log as it returns it, so each check sees only its own lines.
    return log.splice(0);
  };
  // Plain objects are enough, because `phone` tells calls apart by identity.
  const [marina, hike, ring] = [{}, {}, {}];
  phone.start(hike, 'Поход');
  phone.speak(hike, true);
  phone.start(marina, 'Марина');
  log.length = 0;
  expect(told(() => phone.end(marina))).toEqual(['end', 'start Поход true', 'speaker true']);
  phone.ring(ring, 'Илья', false);
  log.length = 0;
  // The unanswered call never changed the loudspeaker, so no "speaker" line follows.
  expect(told(() => phone.end(ring))).toEqual(['end', 'start Поход true']);
  expect(told(() => phone.end(hike))).toEqual(['end', 'speaker false']);
  expect(told(() => phone.end(hike))).toEqual([]);
  // From here on, the notification has to hide the name.
  seal.on = true;
  onTestFinished(() => void Object.assign(seal, { on: false }));
  expect(told(() => phone.start(marina, 'Марина'))).toEqual(['start Vantiro true']);
});
