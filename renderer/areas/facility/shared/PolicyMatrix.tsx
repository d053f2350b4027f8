/*
 * Draws a table of selects, one for each pairing of a row with a column. A row brings a `mark`
 * function, which is called with every column while rendering, and its answer becomes the props of
 * that cell's select. Nothing is remembered here: a choice leaves through `onChange` and shows
 * only once the caller's `mark` returns the new value.
 */
import { TIER_POLICY_VALUES } from '../vocabulary';

interface MatrixColumn {
  key: number;
  title: string;
  hint: string;
}

interface Mark {
  label: string;
  title: string;
  /** Empty where the default holds. */
  value: string;
  /** What the default is, where it can be chosen. */
  usual?: string;
  /**
   * Only for the style sheet; false and undefined both leave the attribute out.
   */
  isChanged?: boolean;
  disabled: boolean;
  /**
   * Gets an empty string when the default is chosen again, otherwise the value of the chosen
   * option.
   */
  onChange: (value: string) => void;
}

/**
 * Generic in the column, so that `mark` receives the caller's own column with whatever it carries
 * beyond key, title and hint.
 */
interface PolicyMatrixProps<Column> {
  label: string;
  /** What a row is: "Module". */
  kind: string;
  columns: readonly Column[];
  rows: readonly { key: string; name: string; mark: (column: Column) => Mark }[];
}

/** What each level includes, offers or lacks, with a mark to choose in every cell. */
export function PolicyMatrix<Column extends MatrixColumn>(props: PolicyMatrixProps<Column>) {
  const { label, kind, columns, rows } = props;
  return (
    <div className="la-matrix">
      <table aria-label={label}>
        <thead>
          <tr>
            <th>{kind}</th>
            {columns.map(({ key, title, hint }) => (
              <th key={key} title={hint}>
                {title}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map(({ key, name, mark }) => (
            <tr key={key}>
              <th scope="row">{name}</th>
              {columns.map(column => (
                <td key={column.key}>
                  <PolicyMark {...mark(column)} />
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}

/**
 * Without `usual` there is no option for the empty value, so such a mark needs a `value` of its
 * own to match one.
 */
const PolicyMark = ({ label, title, value, usual, isChanged, disabled, onChange }: Mark) => (
  <select
    className="la-mark"
    aria-label={label}
    title={title}
    data-value={value || undefined}
    data-changed={isChanged || undefined}
    disabled={disabled}
    value={value}
    onChange={event => onChange(event.currentTarget.value)}
  >
    {usual !== undefined && <option value="">Default ({TIER_POLICY_VALUES.label(usual)})</option>}
    {TIER_POLICY_VALUES.options.map(option => (
      <option key={option.value} value={option.value}>
        {option.label}
      </option>
    ))}
  </select>
);
