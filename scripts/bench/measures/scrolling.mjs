import { line, median, unlessBroken } from '../report.mjs';
import { tasksIn } from '../tasks.mjs';
import { PHONE } from '../world.mjs';

const ROUNDS = 9;

/** Scrolling and typing on a phone with a four times slower processor. */
export default async function scrolling({ browser, visit, ilya, busyGroup }) {
  const { group, groups } = await ilya();
  await groups(1000);
  await group('Большая', 1000);
  busyGroup('Шумная', 1000);
  const { page, devtools, showChats, open, swipe, close } = await visit(PHONE);

  // Four times the processor time, which depends less on other programs than real throttling.
  const longestIn = async (run) => Math.max(...(await tasksIn(browser, page, run))) * 4;

  /** How many percent of the frames came more than 32 ms after the one before. */
  const lateIn = async (run) => {
    await devtools.send('Emulation.setCPUThrottlingRate', { rate: 4 });
    const gaps = await page.evaluateHandle(() => {
      const list = [];
      let last = 0;
      const frame = (now) => {
        if (last) list.push(now - last);
        last = now;
        list.frame = requestAnimationFrame(frame);
      };
      list.frame = requestAnimationFrame(frame);
      return list;
    });
    await run();
    const share = await gaps.evaluate((list) => {
      cancelAnimationFrame(list.frame);
      return (list.filter((gap) => gap > 32).length / list.length) * 100;
    });
    await devtools.send('Emulation.setCPUThrottlingRate', { rate: 1 });
    return share;
  };

  /**
   * Runs the same work several times, from where `prepare` leads. Other processes can only slow it down, so the best round is the
   * most accurate.
   */
  const report = (what, bound, unit, measure, run, prepare = () => {}) =>
    unlessBroken(what, bound, async () => {
      const rounds = [];
      for (let i = 0; i < ROUNDS; i++) {
        await prepare();
        rounds.push(await measure(run));
      }
      const [best, middle, worst] = [Math.min(...rounds), median(rounds), Math.max(...rounds)].map((value) => value.toFixed(0));
      line(what, bound, `${best} ${unit} (${ROUNDS} rounds, the middle one ${middle}, the worst ${worst})`);
    });
  const tasks = (what, run, prepare) =>
    report(`${what}, processor slowed 4 times: longest task`, 'at most 50 ms', 'ms', longestIn, run, prepare);
  const frames = (what, run, prepare, most = 8) =>
    report(`${what}, slowed 4 times: frames over 32 ms`, `at most ${most} %`, '%', lateIn, run, prepare);

  await page.getByRole('button', { name: 'Главная' }).tap();
  await page.locator('.post[data-key]').first().waitFor();
  const toNewest = () => page.evaluate(() => document.querySelector('.feed').parentElement.scrollTo(0, 0));
  await tasks('scrolling the feed', () => swipe(20, 700, 200), toNewest);
  await frames('scrolling the feed', () => swipe(20, 700, 200), toNewest);
  // While the feed still glides, a tap would only stop it.
  await page.getByRole('button', { name: 'Главная' }).tap();
  await showChats();

  // A gliding list would go on from the new position, so a touch stops it first.
  const toTop = async () => {
    await swipe(1, 300, 330);
    await page.waitForFunction(async () => {
      const list = document.querySelector('.chat-item').closest('.tab');
      list.scrollTo(0, 0);
      await new Promise((done) => setTimeout(done, 400));
      return list.scrollTop === 0 && document.querySelectorAll('.chat-item').length < 200;
    });
  };
  await tasks('scrolling 1,000 chats', () => swipe(40, 700, 200), toTop);
  await frames('scrolling 1,000 chats', () => swipe(40, 700, 200), toTop);

  const begin = async (title = 'Большая', last = 'Сообщение 999') => {
    await page.evaluate(() => document.querySelector('.chat-page [data-back]')?.click());
    await page.waitForFunction(() => !document.querySelector('.chat-page'));
    await toTop();
    const conversation = await open(title);
    await conversation.getByText(last).waitFor();
    return conversation;
  };
  const conversation = await begin();
  await conversation.getByRole('textbox').tap();
  await tasks('typing', () => page.keyboard.type('Съешь ещё этих мягких французских булок, да выпей чаю. ', { delay: 20 }));
  await tasks(
    'scrolling back through a conversation',
    () => swipe(10, 200, 700),
    () => begin(),
  );
  await frames(
    'scrolling back through a conversation',
    () => swipe(10, 200, 700),
    () => begin(),
  );

  const beginBusy = () => begin('Шумная', 'Реплика 999');
  const fling = () =>
    devtools.send('Input.synthesizeScrollGesture', {
      x: 200,
      y: 300,
      yDistance: 4000,
      speed: 6000,
      gestureSourceType: 'touch',
      preventFling: false,
    });
  await tasks('a fling back through a group of eight', fling, beginBusy);
  await frames('a fling back through a group of eight', fling, beginBusy, 25);
  await close();
}
