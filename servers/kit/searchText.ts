export { holdsTyped, isSameName, searchForm, typedWords } from '#core/kit/searchText';
