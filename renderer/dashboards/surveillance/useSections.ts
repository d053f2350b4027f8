import { useCallback, useMemo, useRef, useState } from 'react';
import type { SectionId, Sections } from '#areas/surveillance/shared/sections';
import type { Fields } from '#core/kit/answers';
import { hasUnsaved, mayLeave } from '#ui/dialogs/unsaved';

export interface Place {
  section: SectionId;
  options: Fields;
  /** The section behind a detail, which stays as it is. */
  behind?: { section: SectionId; options: Fields };
}

const mainArea = () => document.querySelector<HTMLElement>('[data-shell-main]');
/** Once the section stands. */
const scrollTo = (top: number) => requestAnimationFrame(() => mainArea()?.scrollTo({ top }));

/** A detail stands over the section that it was opened from, or the first that it may belong to. */
export function placeOf(table: Sections, before: Place, section: SectionId, options: Fields): Place {
  const over = table[section]?.over;
  if (!over) return { section, options };
  const candidates = [before, before.behind].filter(each => each !== undefined);
  const from = candidates.find(each => over.includes(each.section));
  const behind = from ? { section: from.section, options: from.options } : { section: over[0]!, options: {} };
  return { section, options, behind };
}

/** Which section is shown, and what stays behind it. Nobody leaves typed work without being asked. */
export function useSections(table: Sections, first: SectionId) {
  const [place, setPlace] = useState<Place>({ section: first, options: {} });
  const scrolled = useRef(0);
  /** What each section was last asked for: whoever opens it without a wish finds that again. */
  const asked = useRef<Partial<Record<SectionId, Fields>>>({});

  const leave = useCallback((go: () => void) => {
    if (!hasUnsaved()) go();
    else void mayLeave().then(agreed => agreed && go());
  }, []);

  const open = useCallback(
    (section: SectionId, wanted?: Fields) =>
      leave(() => {
        const options = wanted ?? asked.current[section] ?? {};
        asked.current[section] = options;
        const top = mainArea()?.scrollTop ?? 0;
        setPlace(before => {
          const next = placeOf(table, before, section, options);
          if (next.behind && !before.behind) scrolled.current = top;
          return next;
        });
        scrollTo(0);
      }),
    [table, leave],
  );
  const back = useCallback(
    () =>
      leave(() => {
        setPlace(before => before.behind ?? { section: first, options: {} });
        scrollTo(scrolled.current);
      }),
    [first, leave],
  );
  return useMemo(() => ({ place, open, back }), [place, open, back]);
}
