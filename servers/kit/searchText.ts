import { searchForm } from '#core/kit/searchText';

export { holdsTyped, searchForm, typedWords } from '#core/kit/searchText';

export function isSameName(a: unknown, b: unknown): boolean {
  const [one, other] = [a, b].map(name => searchForm(String(name ?? '')).trim());
  return one !== '' && one === other;
}
