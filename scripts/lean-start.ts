import type { Plugin } from 'vite';

/** Refuses a build in which the first paint waits for the table of screens: it names every file that any screen needs. */
export function leanStart(): Plugin {
  return {
    name: 'lean-start',
    apply: 'build',
    generateBundle(_options, bundle) {
      for (const part of Object.values(bundle)) {
        if (part.type !== 'chunk' || part.name === 'screens' || !part.moduleIds.some((id) => id.endsWith('/app/screens.ts'))) continue;
        this.error(
          'What a start needs imports "#screens". Let it import the "./screens" of its own family, or load "#screens" when it opens something.',
        );
      }
    },
  };
}
