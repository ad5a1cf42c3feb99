import { hasNative } from '../platform';

/** Whether passkeys can be made here. The desktop wrapper has no web site that they could belong to. */
export const passkeySupported = (): boolean =>
  hasNative('passkeyCreate') ||
  (!/^(?:app|file):$/.test(location.protocol) && isSecureContext && 'PublicKeyCredential' in window && !!navigator.credentials?.create);
