import { startTransition, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import type { SectionId, Sections } from '#areas/surveillance/shared/sections';
import type { Fields } from '#core/kit/answers';
import { hasUnsaved, mayLeave } from '#ui/dialogs/unsaved';

export interface Place {
  section: SectionId;
  options: Fields;
  /** The section behind a detail, which stays as it is. */
  behind?: { section: SectionId; options: Fields };
}

/** Counts up whenever a section has to start afresh. */
type Visits = Readonly<Partial<Record<SectionId, number>>>;

const mainArea = () => document.querySelector<HTMLElement>('[data-shell-main]');

/** A detail stands over the section that it was opened from, or the first that it may belong to. */
export function placeOf(table: Sections, before: Place, section: SectionId, options: Fields): Place {
  const over = table[section]?.over;
  if (!over) return { section, options };
  const candidates = [before, before.behind].filter(each => each !== undefined);
  const from = candidates.find(each => over.includes(each.section));
  const behind = from ? { section: from.section, options: from.options } : { section: over[0]!, options: {} };
  return { section, options, behind };
}

/** Where somebody is once they have chosen another country: a patient of the former one closes. */
export const placeAbroad = (table: Sections, place: Place): Place =>
  place.behind && table[place.section]?.isOfCountry ? place.behind : place;

/** Which section is shown, and what stays behind it. Nobody leaves typed work without being asked. */
export function useSections(table: Sections, first: SectionId) {
  const [{ place, visits }, show] = useState<{ place: Place; visits: Visits }>({
    place: { section: first, options: {} },
    visits: {},
  });
  // Two calls in one event must build on each other, though nothing has been drawn between them.
  const latest = useRef(place);
  const latestVisits = useRef(visits);
  const shown = useRef(new Set<SectionId>());
  /** How far the section behind a detail was scrolled, and where the next one begins. */
  const scrolled = useRef(0);
  const top = useRef(0);
  /** What each section was last asked for: whoever opens it without a wish finds that again. */
  const asked = useRef<Partial<Record<SectionId, Fields>>>({});

  useEffect(() => {
    shown.current.add(place.section);
    const frame = requestAnimationFrame(() => mainArea()?.scrollTo({ top: top.current }));
    return () => cancelAnimationFrame(frame);
  }, [place]);

  const go = useCallback((next: Place, to: number) => {
    latest.current = next;
    top.current = to;
    const now = { place: next, visits: latestVisits.current };
    if (shown.current.has(next.section)) show(now);
    // The former section stays until the next one's code is there: a blank page between them would stay longer.
    else startTransition(() => show(now));
  }, []);
  const leave = useCallback((to: () => void) => {
    if (!hasUnsaved()) return to();
    void mayLeave().then(agreed => {
      if (!agreed) return;
      // What somebody has agreed to discard is gone also where the section stays: opened again, or behind a detail.
      const { section } = latest.current;
      const before = latestVisits.current;
      if (hasUnsaved()) latestVisits.current = { ...before, [section]: (before[section] ?? 0) + 1 };
      to();
    });
  }, []);

  const open = useCallback(
    (section: SectionId, wanted?: Fields) =>
      leave(() => {
        const options = wanted ?? asked.current[section] ?? {};
        asked.current[section] = table[section]?.asksOnce ? {} : options;
        const before = latest.current;
        const next = placeOf(table, before, section, options);
        if (next.behind && !before.behind) scrolled.current = mainArea()?.scrollTop ?? 0;
        go(next, 0);
      }),
    [table, leave, go],
  );
  const back = useCallback(
    () => leave(() => go(latest.current.behind ?? { section: first, options: {} }, scrolled.current)),
    [first, leave, go],
  );
  /** Another country: whoever has typed something is asked first, since every section begins anew. */
  const moveAway = useCallback(
    (move: () => void) =>
      leave(() => {
        go(placeAbroad(table, latest.current), 0);
        move();
      }),
    [table, leave, go],
  );
  return useMemo(() => ({ place, visits, open, back, moveAway }), [place, visits, open, back, moveAway]);
}
