import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import './data.css';

interface Placeholder {
  element: HTMLElement;
  look: () => void;
}

/** So long something waits for what stands above it: one slow server keeps back no whole page. */
const PATIENCE_MS = 600;

const placeholders = new Set<Placeholder>();
const lookAgain = () => {
  for (const { look } of [...placeholders]) look();
};

const boxOf = ({ element }: Placeholder) => element.firstElementChild?.getBoundingClientRect();
const frameOf = ({ element }: Placeholder, frame: string) => element.closest(frame);

/** What a placeholder waits for: nothing, something above it in the same card, or another card above its own. */
function waitsFor(own: Placeholder): '' | 'piece' | 'card' {
  const box = boxOf(own);
  const above = [...placeholders].filter(other => {
    const found =
      other !== own && frameOf(other, '[role=dialog]') === frameOf(own, '[role=dialog]') && boxOf(other);
    if (!found || !box || found.height === 0) return false;
    return found.bottom <= box.top && found.left < box.right && box.left < found.right;
  });
  if (above.length === 0) return '';
  return above.every(other => frameOf(other, '.ui-card') === frameOf(own, '.ui-card')) ? 'piece' : 'card';
}

interface InTurnProps {
  /** It has come, or failed. */
  ready: boolean;
  /** False while something that shares its place, such as a note above it, is still to come. */
  whole?: boolean;
  placeholder: ReactNode;
  children: () => ReactNode;
}

/**
 * The pieces of a page come in any order, and none is as high as its placeholder. Whatever stands below one that is still
 * to come waits for it: else it would be pushed away from under somebody's eyes and pointer.
 */
export function InTurn({ ready, whole = true, placeholder, children }: InTurnProps) {
  const [isShown, show] = useState(ready);
  const [isPatient, setPatient] = useState(true);
  const [waits, setWaits] = useState<ReturnType<typeof waitsFor>>('');
  // What was in sight before stays there while it loads something else.
  const [isNew, setNew] = useState(true);
  const element = useRef<HTMLDivElement>(null);
  if (isShown && !ready) {
    show(false);
    setNew(false);
  }

  useLayoutEffect(() => {
    if (isShown || !element.current) return;
    const own: Placeholder = { element: element.current, look: () => setWaits(waitsFor(own)) };
    placeholders.add(own);
    lookAgain();
    setPatient(true);
    const timer = setTimeout(() => setPatient(false), PATIENCE_MS);
    return () => {
      clearTimeout(timer);
      placeholders.delete(own);
      lookAgain();
    };
  }, [isShown]);

  useLayoutEffect(() => {
    if (ready && ((whole && !waits) || !isPatient)) show(true);
  }, [ready, whole, waits, isPatient]);

  if (isShown && ready) return children();
  return (
    <div
      ref={element}
      className="ui-in-turn"
      data-later={(isNew && isPatient && waits === 'card') || undefined}
    >
      {placeholder}
    </div>
  );
}
