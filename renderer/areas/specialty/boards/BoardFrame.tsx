import type { ReactNode } from 'react';
import type { Fields } from '#core/kit/answers';
import { Loaded } from '#ui/data/Loaded';
import { NoticeRoom } from '#ui/page/NoticeRoom';
import { useSpecialtyLoad } from '../shared/useSpecialtyLoad';
import { needBoard } from './boardRecords';
import './boards.css';

/** The day of a row, above what else is known. */
export const At = ({ isLate, children }: { isLate?: boolean; children: ReactNode }) => (
  <span className="ab-at" data-late={isLate || undefined}>
    {children}
  </span>
);

interface BoardFrameProps {
  title: string;
  note: string;
  /** The page is called the same: it isn't said twice. */
  isPageTitle?: boolean;
  /** Asks for the board. It is read anew by itself, so that the next person at risk appears on a screen left open. */
  load: (signal: AbortSignal) => Promise<Fields>;
  choice: readonly unknown[];
  children: (answer: Fields) => ReactNode;
}

/** A board of a department: what it tells of, and its figures and lists once they are there. */
export function BoardFrame({ title, note, isPageTitle, load, choice, children }: BoardFrameProps) {
  const board = useSpecialtyLoad(async signal => needBoard(await load(signal)), choice);
  return (
    <section className="ab" aria-label={title}>
      {!isPageTitle && <h2>{title}</h2>}
      <p>{note}</p>
      <NoticeRoom name={title} awaited={board.loading}>
        <Loaded from={board} failed="The board could not be loaded.">
          {children}
        </Loaded>
      </NoticeRoom>
    </section>
  );
}
