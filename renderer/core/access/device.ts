const TOUCH_AGENTS = /android|iphone|ipad|ipod|iemobile|windows phone/i;

/** Whether people work on this device with their fingers. */
export function isTouchDevice(): boolean {
  if (typeof navigator === 'undefined') return false;
  const { userAgent = '', maxTouchPoints = 0 } = navigator;
  if (TOUCH_AGENTS.test(userAgent)) return true;
  // Tablets of one maker call themselves desktops.
  if (/macintosh/i.test(userAgent) && maxTouchPoints > 1) return true;
  return globalThis.matchMedia?.('(pointer: coarse) and (max-width: 900px)').matches ?? false;
}
