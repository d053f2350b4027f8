import {
  Children,
  type ComponentProps,
  isValidElement,
  type ReactElement,
  useLayoutEffect,
  useRef,
} from 'react';
import { RowPlace } from '../data/useJustChanged';
import { NewBelow } from './NewBelow';
import { ShortPager } from './ShortPager';
import { usePageOf } from './usePageOf';
import { useSteadyRows } from './useSteadyRows';

interface SteadyListProps extends Pick<ComponentProps<'ul'>, 'className' | 'aria-label' | 'children'> {
  /** `ol` where the order says something, such as whose turn it is; `div` for cards that are no `li`. */
  as?: 'ul' | 'ol' | 'div';
  /** So many at a time; without it all of them. */
  pageSize?: number;
  /** Some rows are still on their way, from another source. */
  growing?: boolean;
}

const keyOf = ({ key }: ReactElement) => key ?? '';
type RowProps = { critical?: unknown; 'data-critical'?: unknown };
const isCritical = ({ props }: ReactElement<RowProps>) => Boolean(props.critical || props['data-critical']);

/** A list whose rows, each with its `key`, stay where they are while the pointer is on them. */
export function SteadyList({
  children,
  pageSize = Number.POSITIVE_INFINITY,
  growing,
  as: List = 'ul',
  ...list
}: SteadyListProps) {
  const rows = Children.toArray(children).filter(row => isValidElement<RowProps>(row));
  const { shown: steady, news, gone, around } = useSteadyRows(rows, keyOf, growing, isCritical);
  const { shown, ...pages } = usePageOf(steady, pageSize);
  const own = useRef<HTMLOListElement & HTMLUListElement & HTMLDivElement>(null);
  useLayoutEffect(() => {
    const drawn = [...(own.current?.children ?? [])];
    // A row that draws nothing leaves the others without their number.
    const isWhole = drawn.length === shown.length;
    for (const [at, row] of drawn.entries()) {
      const hasLeft = isWhole && gone.has(keyOf(shown[at]!));
      if (hasLeft !== row.hasAttribute('inert')) row.toggleAttribute('inert', hasLeft);
    }
  });
  return (
    <>
      <NewBelow names={news.map(() => '')} critical={news.some(isCritical)} />
      <List ref={own} data-rows {...list} {...around}>
        {shown.map((row, at) => (
          <RowPlace key={row.key} value={at}>
            {row}
          </RowPlace>
        ))}
      </List>
      <ShortPager {...pages} label={list['aria-label']} />
    </>
  );
}
