/**
 * What is sent of a changed record: only what its author changed. A whole form that waited without a line would set back
 * what others have changed since. Fields that mean something only together go together.
 */
export function changesOf<Body extends object>(
  now: Body,
  before: Body,
  together: readonly (readonly (keyof Body)[])[] = [],
): Partial<Body> {
  const isChanged = (name: keyof Body) => JSON.stringify(now[name]) !== JSON.stringify(before[name]);
  const goes = (name: keyof Body) =>
    isChanged(name) || together.some(names => names.includes(name) && names.some(isChanged));
  const names = Object.keys(now) as (keyof Body)[];
  return Object.fromEntries(names.filter(goes).map(name => [name, now[name]])) as Partial<Body>;
}
