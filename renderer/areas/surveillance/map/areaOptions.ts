import { asText, type Fields, firstOf } from '#core/kit/answers';

/** Regions or districts as a choice, under whatever names the server tells them. */
export const areaOptions = (
  areas: readonly Fields[],
  kind: 'region' | 'district',
): { value: string; label: string }[] => {
  const seen = new Set<string>();
  return areas.flatMap(area => {
    const value = asText(firstOf(area.code, area[`${kind}Code`], area.id));
    if (!value || seen.has(value)) return [];
    seen.add(value);
    return [{ value, label: asText(firstOf(area.name, area[`${kind}Name`], area.label)) || value }];
  });
};
