import { NumberedPager } from '../shared/NumberedPager';
import { mappingCaption, mappingPages } from './mappingRules';

interface MappingListPagerProps {
  total: number;
  size: number;
  page: number;
  /** How many rows are shown. */
  shown: number;
  onPage: (page: number) => void;
}

export function MappingListPager({ total, size, page, shown, onPage }: MappingListPagerProps) {
  const pages = Math.max(1, Math.ceil(total / size));
  return (
    <NumberedPager
      page={page}
      totalPages={pages}
      pages={mappingPages(page, pages)}
      signs={['←', '→']}
      caption={mappingCaption(page, size, total, shown)}
      onPage={onPage}
    />
  );
}
