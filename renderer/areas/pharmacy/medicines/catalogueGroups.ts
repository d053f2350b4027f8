import { asNumber, asText, type Fields, listOf } from '#core/kit/answers';

export interface CatalogueGroup {
  code: string;
  name: string;
  count: number;
  children: CatalogueGroup[];
}

const groupOf = (group: Fields): CatalogueGroup => ({
  code: asText(group.code),
  name: asText(group.name),
  count: asNumber(group.count) ?? 0,
  children: Array.isArray(group.children) ? group.children.map(groupOf) : [],
});

export const catalogueGroupsOf = (answer: unknown): CatalogueGroup[] => listOf(answer, 'groups').map(groupOf);

/** The group itself before a part of another one with the same code. */
export const groupNameOf = (groups: readonly CatalogueGroup[], code: string): string =>
  [...groups, ...groups.flatMap(({ children }) => children)].find(each => each.code === code)?.name ?? code;
