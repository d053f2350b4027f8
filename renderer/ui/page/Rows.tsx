import { type ReactNode, useId } from 'react';
import { unparted } from '#core/display/measures';
import { SteadyList } from '../table/SteadyList';
import './rows.css';

interface RowsProps<Item> {
  /** What the list holds, for assistive technology: "Tasks". */
  label: string;
  rows: readonly Item[];
  /** Draws one; a `Row` or an `li` of its own, with a `key`. */
  children: (row: Item) => ReactNode;
  /** So many at a time; without it all of them. */
  pageSize?: number;
  /** Some rows are still on their way, from another source. */
  growing?: boolean;
}

/** A short list that is no table: `<Rows label="Tasks" rows={tasks}>{task => <Row key={task._id} title={…} />}</Rows>` */
export const Rows = <Item,>({ label, rows, children, ...list }: RowsProps<Item>) => (
  <SteadyList className="ui-rows" aria-label={label} {...list}>
    {rows.map(children)}
  </SteadyList>
);

/** "MW-03": at its hyphen a browser would begin a new line. */
const BED = /(\b[A-Z]{2,4}-\d+\b)/;

const DAY = /(?<=\d) ([A-Z][a-z]{2}) (?=\d{4}\b)/g;

/** No line ends in the middle of an amount, a day or a bed's number. */
export const kept = (text: ReactNode): ReactNode => {
  if (typeof text !== 'string') return text;
  const whole = unparted(text).replace(DAY, '\u00a0$1\u00a0');
  if (!BED.test(whole)) return whole;
  return whole.split(BED).map((part, at) =>
    at % 2 === 0 ? (
      part
    ) : (
      // biome-ignore lint/suspicious/noArrayIndexKey: parts of a text have no other key
      <span key={at} className="ui-row-whole">
        {part}
      </span>
    ),
  );
};

interface RowProps {
  title: ReactNode;
  /** A quiet line below. */
  detail?: ReactNode;
  /** Before the title: an icon, a picture. */
  icon?: ReactNode;
  /** At the right: a state, a button. */
  children?: ReactNode;
  /** Under all of it, as wide as the row: what somebody has unfolded. */
  below?: ReactNode;
  /** Makes the title a button that opens the row. */
  onOpen?: () => void;
  /** Shown beside the list. */
  open?: boolean;
  /** Gets the red edge. */
  critical?: boolean;
  /** It was called off, or is done: it steps back. */
  done?: boolean;
}

/** One entry of `Rows`. Its texts wrap, so that no name is cut. */
export function Row({ title, detail, icon, children, below, onOpen, open, critical, done }: RowProps) {
  const id = useId();
  return (
    <li
      className="ui-row"
      data-critical={critical || undefined}
      data-done={done || undefined}
      aria-current={open || undefined}
    >
      {icon}
      <div className="ui-row-text">
        {onOpen ? (
          <button type="button" onClick={onOpen} aria-describedby={detail ? id : undefined}>
            {kept(title)}
          </button>
        ) : (
          <b>{kept(title)}</b>
        )}
        {detail && <div id={id}>{kept(detail)}</div>}
      </div>
      {children}
      {below && <div className="ui-row-below">{below}</div>}
    </li>
  );
}
