/** The clients mark what they answer from the device. */
export function cameFromCache(value: unknown): boolean {
  return (
    typeof value === 'object' && value !== null && '_offlineCache' in value && value._offlineCache === true
  );
}
