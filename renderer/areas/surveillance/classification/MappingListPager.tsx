import { SurveillancePagination } from '../shared/SurveillancePagination';
import { mappingCaption } from './mappingRules';

interface MappingListPagerProps {
  /** Not known where the page could not be loaded. */
  total?: number;
  size: number;
  page: number;
  /** How many rows are shown. */
  shown: number;
  onPage: (page: number) => void;
}

export const MappingListPager = ({ total, size, page, shown, onPage }: MappingListPagerProps) => (
  <SurveillancePagination
    page={page}
    totalPages={Math.ceil((total ?? 0) / size)}
    caption={total === undefined ? undefined : mappingCaption(page, size, total, shown)}
    onPage={onPage}
  />
);
