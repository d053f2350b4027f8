import { UnstyledButton } from '@mantine/core';
import { type CSSProperties, type ReactNode, useId } from 'react';
import { type StatTile, StatTiles } from '../page/StatTiles';
import { PatientCell } from '../people/PatientCell';
import type { PatientLike } from '../people/patientFacts';
import { SteadyList } from '../table/SteadyList';
import './board.css';

export interface BoardTile extends Pick<StatTile, 'label' | 'detail'> {
  /** Undefined while it loads; null when it could not be loaded, which is not zero. A share comes as a text: "40%". */
  value: number | string | null | undefined;
  /** Shows only above zero: a calm ward has a calm board. */
  color?: string;
  /** What the board is narrowed to when the tile is pressed; without it the tile only tells. */
  filter?: string;
}

interface FilteredProps {
  /** Empty when nothing is narrowed. */
  filter?: string;
  onFilter?: (filter: string) => void;
}

/** The figures above a board; pressed again, a tile gives its filter up. */
export function BoardTiles({
  tiles,
  filter = '',
  onFilter,
}: FilteredProps & { tiles: readonly BoardTile[] }) {
  return (
    <StatTiles
      tiles={tiles.map(({ filter: own, color, value, ...tile }) => {
        const pressed = own !== undefined && own === filter;
        return {
          ...tile,
          value: typeof value === 'number' ? value.toLocaleString('en') : value,
          color: value ? color : undefined,
          pressed: own === undefined ? undefined : pressed,
          onClick: own === undefined ? undefined : () => onFilter?.(pressed ? '' : own),
        };
      })}
    />
  );
}

interface BoardChipsProps extends FilteredProps {
  label: string;
  options: readonly { value: string; label: string; count?: number }[];
}

/** A row of small filters with their counts; one without anything behind it can't be chosen. */
export function BoardChips({ label, options, filter = '', onFilter }: BoardChipsProps) {
  return (
    <fieldset className="ui-board-chips">
      <legend>{label}</legend>
      {options.map(option => {
        const { value, label: name, count } = option;
        return (
          <UnstyledButton
            key={value}
            aria-pressed={value === filter}
            disabled={count === 0 && value !== filter}
            onClick={() => onFilter?.(value === filter ? '' : value)}
          >
            {name} {'count' in option && <b>{count?.toLocaleString('en')}</b>}
          </UnstyledButton>
        );
      })}
    </fieldset>
  );
}

/** The sections of a board, side by side as far as they fit. */
export const Board = ({ children }: { children: ReactNode }) => <div className="ui-board">{children}</div>;

interface BoardSectionFrameProps {
  title: string;
  /** The colour of its dot, such as "critical"; what presses nobody has none. */
  color?: string;
  /** What that colour says, where the title does not: "2 severe". */
  means?: string;
  /** How many there are; left out while nobody knows. */
  total?: number;
  children: ReactNode;
}

/** A section that draws its rows itself, as one that loads them does: `BoardRow`s in a `ul`. */
export function BoardSectionFrame({ title, color, means, total, children }: BoardSectionFrameProps) {
  const id = useId();
  return (
    <section
      className="ui-board-section"
      aria-labelledby={id}
      style={edge(color)}
      data-presses={(color && !['info', 'neutral'].includes(color)) || undefined}
    >
      <h3 id={id}>
        {title} {total !== undefined && <span>{total.toLocaleString('en')}</span>}
        {means && <span>{means}</span>}
      </h3>
      {children}
    </section>
  );
}

interface BoardSectionProps<Row> extends Omit<BoardSectionFrameProps, 'children'> {
  rows: readonly Row[];
  /** Said where there is nobody; without it the section stands there only with rows. */
  empty?: string;
  /** Draws a row: best a `BoardRow` with a `key`. */
  children: (row: Row) => ReactNode;
}

export function BoardSection<Row>(props: BoardSectionProps<Row>) {
  const { rows, total = rows.length, empty, children, ...frame } = props;
  const hidden = total - rows.length;
  if (total === 0 && empty === undefined) return null;
  return (
    <BoardSectionFrame {...frame} total={total}>
      {rows.length > 0 ? <SteadyList>{rows.map(children)}</SteadyList> : <p>{empty}</p>}
      {hidden > 0 && <p>and {hidden} more</p>}
    </BoardSectionFrame>
  );
}

const edge = (color?: string) =>
  (color ? { '--edge': `var(--mantine-color-${color}-6)` } : undefined) as CSSProperties | undefined;

interface BoardRowProps {
  /** Draws name, number and age; else give a title. */
  patient?: PatientLike;
  title?: string;
  detail?: ReactNode;
  /** At the right: since when, until when. */
  aside?: ReactNode;
  /** `Tag`s and badges of a vocabulary. */
  chips?: ReactNode;
  /** Colours the edge of rows that press. */
  color?: string;
  onOpen?: () => void;
  /** It is the one shown beside the board. */
  open?: boolean;
  /** Before the row: a checkbox. */
  before?: ReactNode;
}

/** One patient, task or thing of a board. Its names wrap and are never cut. */
export function BoardRow(props: BoardRowProps) {
  const { patient, title, detail, aside, chips, color, onOpen, open, before } = props;
  const name = patient ? <PatientCell patient={patient} /> : <b>{title}</b>;
  return (
    <li
      className="ui-board-row"
      style={edge(color)}
      data-edge={color && true}
      aria-current={open || undefined}
    >
      {before}
      <div className="ui-board-what">
        {onOpen ? (
          <UnstyledButton className="ui-board-open" onClick={onOpen}>
            {name}
          </UnstyledButton>
        ) : (
          name
        )}
        {detail && <small data-under-name={patient && true}>{detail}</small>}
      </div>
      <div className="ui-board-aside">
        {aside}
        {chips}
      </div>
    </li>
  );
}
