/**
 * Types for imports with a query: icon paths, and programs as text.
 */
declare module '@mdi/js?media' {
  export * from '@mdi/js';
}

declare module '@mdi/js?more' {
  export * from '@mdi/js';
}

declare module '@mdi/js?office' {
  export * from '@mdi/js';
}

declare module '*?program' {
  const text: string;
  export default text;
}
