import type { Plugin } from 'vite';

/** Core modules that keep chats, messages and people up to date by frames. */
const KEEPER = /\/core\/(?:chats|messages|people)\/[^/]+\.ts$/;
const HEARS = /^bus\.on\(["']ws:(?!open|close)/m;

/**
 * Refuses a build in which the table of screens loads before the first paint, as it refers to every screen. Also refuses one in
 * which modules that listen for frames load later: they would miss changes.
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
