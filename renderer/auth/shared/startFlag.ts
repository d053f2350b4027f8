/** Whether another page has left this wish for the next start of a page; it counts once. */
export function takeFlag(key: string): boolean {
  try {
    const isSet = localStorage.getItem(key) === 'true';
    if (isSet) localStorage.removeItem(key);
    return isSet;
  } catch {
    return false;
  }
}
