/*
 * Describes how a result line appears in a table: its test with the panel beneath, its reference
 * range and its flag.
 */
import type { Column } from '#ui/table/tableRules';
import { FlagMark } from './FlagMark';
import type { ResultEntryRow } from './resultRules';

type ResultColumn = Column<ResultEntryRow>;

export const testColumn: ResultColumn = {
  id: 'test',
  title: 'Test',
  cell: line => (
    <span className="lab-test">
      <b>{line.testName}</b>
      {line.panel && <small>{line.panel}</small>}
    </span>
  ),
};

export const rangeColumn: ResultColumn = {
  id: 'range',
  title: 'Reference range',
  width: 130,
  // Without a range the dash stands alone: the adult note needs both isAdultRange and a range to
  // refer to.
  cell: line => (
    <span className="lab-test">
      <span>{line.referenceRange || <span className="lab-quiet">—</span>}</span>
      {line.isAdultRange && line.referenceRange && <small>adult range</small>}
    </span>
  ),
};

export const flagColumn: ResultColumn = {
  id: 'flag',
  title: 'Flag',
  width: 150,
  cell: line => <FlagMark line={line} />,
};
