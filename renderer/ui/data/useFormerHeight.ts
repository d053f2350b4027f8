import { useRef, useState } from 'react';

/** With the margins of what stands at its edges, which reach out of it. */
function roomOf(content: HTMLElement): number {
  const { firstElementChild: first, lastElementChild: last } = content;
  if (!first || !last) return content.offsetHeight;
  const margins = [getComputedStyle(first).marginTop, getComputedStyle(last).marginBottom];
  return margins.reduce((sum, margin) => sum + (Number.parseFloat(margin) || 0), content.offsetHeight);
}

/**
 * How much room it took what stood here before something else was chosen: with a placeholder as high, what stands below
 * stays where it is while that loads. `content` is the ref of what stands here.
 */
export function useFormerHeight(isThere: boolean) {
  const content = useRef<HTMLDivElement>(null);
  const [former, setFormer] = useState({ isThere, height: 0 });
  if (former.isThere !== isThere) {
    // It still stands while the page is drawn without it.
    const height = (!isThere && content.current && roomOf(content.current)) || former.height;
    setFormer({ isThere, height });
  }
  return { content, height: former.height || undefined };
}
