import { type ReactNode, useLayoutEffect, useRef } from 'react';

/** Stands in the table instead of the row before it. That one still gives the columns their widths. */
export function InPlaceOfRow({ children }: { children: ReactNode }) {
  const place = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const row = place.current?.closest('tr')?.previousElementSibling;
    if (!place.current || !(row instanceof HTMLElement)) return;
    row.style.visibility = 'visible';
    place.current.style.minHeight = `${row.getBoundingClientRect().height}px`;
    row.style.visibility = '';
  }, []);
  return (
    <div ref={place} className="ui-in-place-of-row">
      {children}
    </div>
  );
}
