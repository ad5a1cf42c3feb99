import type { Plugin } from 'vite';

/** What keeps chats, messages and people, and hears of each change from the service. */
const KEEPER = /\/core\/(?:chats|messages|people)\/[^/]+\.ts$/;
const HEARS = /^bus\.on\(["']ws:(?!open|close)/m;

/**
 * Refuses a build in which the first paint waits for the table of screens: it names every file that any screen needs. And one
 * in which something is heard of too late: the service tells of each change once, from the start on.
 */
export function leanStart(): Plugin {
  return {
    name: 'lean-start',
    apply: 'build',
    generateBundle(_options, bundle) {
      for (const part of Object.values(bundle)) {
        if (part.type !== 'chunk') continue;
        if (part.name !== 'screens' && part.moduleIds.some((id) => id.endsWith('/app/screens.ts')))
          this.error(
            'What a start needs imports "#screens". Let it import the "./screens" of its own family, or load "#screens" when it opens something.',
          );
        if (part.name === 'main' || part.name === 'app') continue;
        const late = part.moduleIds.find((id) => KEEPER.test(id) && HEARS.test(this.getModuleInfo(id)?.code ?? ''));
        if (late) this.error(`${late} hears the service and comes after the start. Let "start/app.ts" import it.`);
      }
    },
  };
}
