declare module '@mdi/js?more' {
  export * from '@mdi/js';
}
