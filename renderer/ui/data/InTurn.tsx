import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { afterPatience, MOST_MS } from './patience';
import './data.css';

/** What a piece waits for: nothing, something above it in the same card, or another card above its own. */
type WaitsFor = '' | 'piece' | 'card';

interface Placeholder {
  element: HTMLElement;
  dialog: Element | null;
  card: Element | null;
  /** What belongs here has come, and waits only for others. */
  isHere: boolean;
  /** It has been awaited so long that nothing which is here waits for it any more. */
  isSlow: boolean;
  /** Nor does anything else. */
  isGivenUp: boolean;
  tell: (waitsFor: WaitsFor) => void;
}

const placeholders = new Set<Placeholder>();

/** A grid of the library brings its style as an element before it, which has no place on the page. */
const drawnIn = (element: HTMLElement) => element.querySelector(':scope > :not(style)') ?? element;

/** Tells each what it waits for, all in one step: one after the other, a long column would be drawn once for each. */
function lookAgain(): void {
  const [first, ...others] = placeholders;
  // To measure a page is to lay it out: most have one piece, which waits for none.
  if (others.length === 0) {
    first?.tell('');
    return;
  }
  const pieces = [...placeholders]
    .map(own => ({ own, box: drawnIn(own.element).getBoundingClientRect() }))
    .sort((a, b) => a.box.top - b.box.top);
  const awaited: typeof pieces = [];
  for (const piece of pieces) {
    const { own, box } = piece;
    const above = awaited.filter(
      ({ own: { dialog, isSlow }, box: other }) =>
        !(isSlow && own.isHere) &&
        dialog === own.dialog &&
        other.bottom <= box.top &&
        other.left < box.right &&
        box.left < other.right,
    );
    const isInCard = above.every(({ own: { card } }) => card === own.card);
    const waitsFor = above.length === 0 ? '' : isInCard ? 'piece' : 'card';
    own.tell(waitsFor);
    if (box.height > 0 && !own.isGivenUp && (waitsFor || !own.isHere)) awaited.push(piece);
  }
}

let willLook = false;

/** Pieces come and go by the dozen in one step: to measure the page after each would lay it out as often. */
function lookSoon(): void {
  if (placeholders.size < 2) lookAgain();
  if (placeholders.size < 2 || willLook) return;
  willLook = true;
  requestAnimationFrame(() => {
    willLook = false;
    // At once, or the page would be seen as it was for a moment.
    flushSync(lookAgain);
  });
}

interface InTurnProps {
  /** It has come, or failed. */
  ready: boolean;
  /** False while something that shares its place, such as a note above it, is still to come. */
  whole?: boolean;
  /** Left out for what takes no room until it has come: others wait for it all the same. */
  placeholder?: ReactNode;
  children: () => ReactNode;
}

const NO_ROOM = <div className="ui-no-room" />;

/**
 * The pieces of a page come in any order, and none is as high as its placeholder. Whatever stands below one that is still
 * to come waits for it: else it would be pushed away from under somebody's eyes and pointer.
 */
export function InTurn({ ready, whole = true, placeholder = NO_ROOM, children }: InTurnProps) {
  const [isShown, show] = useState(ready);
  const [isPatient, setPatient] = useState(true);
  const [waitsFor, setWaitsFor] = useState<WaitsFor>();
  // What was in sight before stays there while it loads something else.
  const [isNew, setNew] = useState(true);
  const element = useRef<HTMLDivElement>(null);
  const place = useRef<Placeholder>(undefined);
  if (isShown && !ready) {
    show(false);
    setNew(false);
  }
  // At once, not in an effect: whoever goes on in it, such as in its first field, looks for that when it has come.
  if (!isShown && ready && ((whole && waitsFor === '') || !isPatient)) show(true);

  useLayoutEffect(() => {
    const at = element.current;
    if (isShown || !at) return;
    if (at.closest('[data-seen]')) setNew(false);
    const own: Placeholder = {
      element: at,
      dialog: at.closest('[role=dialog]'),
      // The placeholder may be a whole card.
      card: at.closest('.ui-card') ?? at.querySelector('.ui-card'),
      isHere: false,
      isSlow: false,
      isGivenUp: false,
      tell: setWaitsFor,
    };
    place.current = own;
    placeholders.add(own);
    setPatient(true);
    const end = afterPatience(() => {
      setPatient(false);
      own.isSlow = true;
      lookSoon();
    });
    const giveUp = setTimeout(() => {
      own.isGivenUp = true;
      lookSoon();
    }, MOST_MS);
    return () => {
      end();
      clearTimeout(giveUp);
      placeholders.delete(own);
      lookSoon();
    };
  }, [isShown]);

  const isHere = ready && whole;
  useLayoutEffect(() => {
    if (!place.current) return;
    place.current.isHere = isHere;
    if (isShown) place.current = undefined;
    lookSoon();
  }, [isShown, isHere]);

  if (isShown && ready) return children();
  return (
    <div
      // What comes is drawn anew, and not in the elements of its placeholder, which may have been shortened.
      key="to come"
      ref={element}
      className="ui-in-turn"
      // Two cards of one slow answer come together: the lower one has nothing to show before.
      data-later={(isNew && (isPatient || !ready) && waitsFor === 'card') || undefined}
    >
      {placeholder}
    </div>
  );
}
