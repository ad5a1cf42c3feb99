import { buildWithDoor } from '../door.mjs';
import { line, median, ratio } from '../report.mjs';
import { DESK } from '../world.mjs';

export default async function drawing({ serve, visit, ilya }) {
  await serve(await buildWithDoor('views/chat/list/draw.ts', 'views/chat/view.ts'));
  const chat = await (await ilya()).group('Полсотни', 49);
  const { page, open, close } = await visit(DESK);
  await open('Полсотни');
  const { draw, insert } = await page.evaluate(async (id) => {
    const { openPages, renderAll } = await import('/web/door.js');
    const view = openPages.get(id);
    const { list } = view;
    const markup = list.innerHTML;
    const timed = (run) => {
      list.replaceChildren();
      view.drawn.replace([]);
      void list.offsetHeight;
      const start = performance.now();
      run();
      void list.offsetHeight;
      return performance.now() - start;
    };
    const times = { draw: [], insert: [] };
    for (let i = 0; i < 60; i++) {
      times.insert.push(timed(() => list.insertAdjacentHTML('beforeend', markup)));
      times.draw.push(timed(() => renderAll(view)));
    }
    return times;
  }, chat);
  line('drawing 50 messages, to inserting their finished markup', 'at most 1.5 times', ratio(median(draw), median(insert)));
  await close();
}
