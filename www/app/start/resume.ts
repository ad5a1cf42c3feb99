// Every family's work on files that an earlier visit has left.
import.meta.glob('../views/*/resume.ts', { eager: true });
