export * from './own';
export * from './pack';
