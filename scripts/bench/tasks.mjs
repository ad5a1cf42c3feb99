/** The tasks of the page's main thread while `run` works, in ms of processor time. */
export async function tasksIn(browser, page, run) {
  await browser.startTracing(page, { categories: ['toplevel'] });
  await run();
  const { traceEvents } = JSON.parse(await browser.stopTracing());
  const threads = traceEvents.filter(({ name, args }) => name === 'thread_name' && args.name === 'CrRendererMain');
  const tasks = traceEvents.filter(
    ({ name, pid, tid }) => name.endsWith('RunTask') && threads.some((one) => one.pid === pid && one.tid === tid),
  );
  return tasks.map(({ tdur = 0 }) => tdur / 1000);
}
