import { BoardChips } from '#ui/board/Board';
import { TASK_SAVED_VIEWS } from './taskViews';

interface SavedViewChipsProps {
  active: string;
  onChange: (view: string) => void;
}

/** The usual ways to look at tasks; one of them is always chosen. */
export const SavedViewChips = ({ active, onChange }: SavedViewChipsProps) => (
  <BoardChips
    label="View"
    options={TASK_SAVED_VIEWS.map(({ id, label }) => ({ value: id, label }))}
    filter={active}
    onFilter={view => onChange(view || active)}
  />
);
