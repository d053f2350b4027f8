/** The first reason that applies: whether the record can be used at all counts more than why it was found. */
export function matchKey(
  {
    isActive,
    atCurrentFacility,
    matchType,
  }: { isActive?: boolean; atCurrentFacility?: boolean; matchType?: string },
  { ignoreInactive = false } = {},
): string | undefined {
  if (isActive === false && !ignoreInactive) return 'inactive';
  return atCurrentFacility ? 'atFacility' : matchType;
}
