import { followRows } from './onRows';
import { mainPart } from './scrolled';

/** What comes and goes by itself right above rows: others' work, that they are a copy, alarms, and what is dangerous about a patient. */
const ABOVE = '[data-rows], .ui-oldness, .ui-notice-room, .pt-bar';
/** Below alarms and a patient's bar all stays where it is, not only rows: allergies make the bar higher when they come late. */
const STILL = '[data-rows], .ui-notice-room ~ *, .pt-bar ~ *';

/** A page that ends too early for it gets free room below. */
function scrollOn(page: HTMLElement, by: number): void {
  const goal = page.scrollTop + by;
  page.scrollTop = goal;
  if (goal - page.scrollTop < 1) return;
  const { clientHeight } = page;
  // With so much below, it is as high as what it holds and this.
  page.style.paddingBottom = `${clientHeight}px`;
  page.style.paddingBottom = `${goal + 2 * clientHeight - page.scrollHeight}px`;
  page.scrollTop = goal;
}

/**
 * What stands above the list in which somebody works pushes none of its rows away from under the pointer when it changes: a list
 * that shrinks keeps its room, and the page scrolls by as much as one grows. Once the pointer has left or lies still, it scrolls
 * back to its top: an alarm that came there would stay out of sight. Ends with what it returns.
 */
export function keepRowsStill(): () => void {
  const above = new Map<HTMLElement, number>();
  let own: Element | undefined;
  let top = 0;
  /** Nobody has scrolled down but this. */
  let beganAtTop = false;
  const look = () => {
    if (own) top = own.getBoundingClientRect().top;
  };
  const keepStill = () => {
    const page = mainPart();
    if (!page || !own?.isConnected) return;
    const grown = keepRoom(page);
    // A list in the column beside it pushes nothing.
    const pushed = own.getBoundingClientRect().top - top;
    if (grown > 0 && pushed > 0) scrollOn(page, Math.min(grown, pushed));
    if (forgetGone() && pushed < 0) pushBack(page, -pushed);
    look();
  };
  const sizes = new ResizeObserver(keepStill);
  // What stands directly in the page makes nothing around the rows any higher.
  const pieces = new MutationObserver(keepStill);
  function forgetGone(): boolean {
    const gone = [...above.keys()].filter(list => !list.isConnected);
    for (const list of gone) above.delete(list);
    return gone.length > 0;
  }
  function pushBack(page: HTMLElement, by: number): void {
    const scrolled = Math.min(by, page.scrollTop);
    page.scrollTop -= scrolled;
    if (by > scrolled)
      page.style.paddingTop = `${Number.parseFloat(getComputedStyle(page).paddingTop) + by - scrolled}px`;
  }
  /** By how much the lists above have grown; one that was not there before has its heading, too. */
  function keepRoom(page: Element): number {
    let grown = 0;
    for (const list of page.querySelectorAll<HTMLElement>(ABOVE)) {
      const { bottom, height } = list.getBoundingClientRect();
      const before = above.get(list);
      if (list === own || bottom > own!.getBoundingClientRect().top || height === before) continue;
      grown += before === undefined ? Number.POSITIVE_INFINITY : height - before;
      above.set(list, height);
      list.style.minHeight = `${height}px`;
      sizes.observe(list);
    }
    return grown;
  }
  const letGo = () => {
    sizes.disconnect();
    pieces.disconnect();
    for (const list of above.keys()) list.style.minHeight = '';
    above.clear();
    const page = mainPart();
    if (page) page.style.paddingBlock = '';
    if (beganAtTop) page?.scrollTo({ top: 0 });
    beganAtTop = false;
  };
  const end = followRows(rows => {
    const page = mainPart();
    const isFirst = !own;
    own = rows && page?.contains(rows) ? rows : undefined;
    // From one list to the next nothing moves either.
    if (!page || !own) return letGo();
    if (isFirst) beganAtTop = page.scrollTop === 0;
    keepRoom(page);
    look();
    for (let part = own.parentElement; part && part !== page; part = part.parentElement) sizes.observe(part);
    pieces.observe(page, { childList: true });
  }, STILL);
  const onScroll = () => {
    const before = top;
    look();
    if (Math.abs(top - before) > 1) beganAtTop = false;
  };
  window.addEventListener('scroll', onScroll, { capture: true, passive: true });
  return () => {
    end();
    letGo();
    window.removeEventListener('scroll', onScroll, { capture: true });
  };
}
