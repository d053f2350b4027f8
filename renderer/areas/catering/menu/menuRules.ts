/*
 * Pure rules and wording for the catering menu: a view of the page becomes a menu target and back,
 * and a week or its gaps become a title, a status line or a sentence. A view is a calendar week,
 * the whole cycle or one cycle week, and the whole cycle has no target, so callers must cope with
 * undefined there. Nothing here loads or keeps state; what the functions need, even today's day,
 * is handed in.
 */
import { counted } from '#core/display/counts';
import { addDaysIso, formatOpsDay, formatOpsDayMonth, weekStartIso } from '#core/display/facilityTime';
import type { MenuAnswer, MenuGap, MenuItem } from '../services/cateringRecords';
import type { MenuTarget } from '../services/cateringService';
import { DAY_LABELS, MENU_DIETS } from '../services/cateringWords';

/** What the page shows: one week, the cycle as a whole, or one week of it. */
export type MenuView =
  { kind: 'week'; weekStart: string } | { kind: 'cycle' } | { kind: 'cycleWeek'; cycleWeek: number };

export function targetOf(view: MenuView): MenuTarget | undefined {
  if (view.kind === 'week') return { weekStart: view.weekStart };
  return view.kind === 'cycleWeek' ? { cycleWeek: view.cycleWeek } : undefined;
}

/**
 * A target carries no `kind`, so the presence of `weekStart` tells the two shapes apart.
 */
export const viewOf = (target: MenuTarget): MenuView =>
  'weekStart' in target
    ? { kind: 'week', weekStart: target.weekStart }
    : { kind: 'cycleWeek', cycleWeek: target.cycleWeek };

export function menuTitle(view: MenuView): string {
  if (view.kind === 'cycle') return 'Menu cycle';
  if (view.kind === 'cycleWeek') return `Menu cycle, week ${view.cycleWeek}`;
  // The year is cut from the ISO day on which the week starts, so a week that starts on 2025-12-29
  // is titled 2025 although it ends in 2026.
  return `Menu, week of ${formatOpsDayMonth(view.weekStart)} ${view.weekStart.slice(0, 4)}`;
}

export function menuDetail(
  view: MenuView,
  week: MenuAnswer['week'],
  hasFailed: boolean,
  cycleWeeks = 4,
  tz?: string,
): string {
  if (view.kind === 'cycle')
    return `The menu repeats every ${cycleWeeks} weeks. Change one week and every future copy of it changes too.`;
  if (view.kind === 'cycleWeek') return 'Changes here apply the next time this cycle week is used.';
  // After a failed load nobody knows whether there is a menu, so the line stays empty instead of
  // denying one.
  if (!week) return hasFailed ? '' : 'No menu for this week yet.';
  if (week.status === 'published') {
    const by = week.publishedByName && ` by ${week.publishedByName}`;
    return `Published ${formatOpsDay(week.publishedAt, tz)}${by}. Changes go live on the wards straight away.`;
  }
  const from =
    week.source === 'cycle'
      ? `, filled from cycle week ${week.cycleWeek ?? ''}`
      : week.source === 'import'
        ? ', imported'
        : '';
  return `Draft${from}. Nurses keep seeing the current menu until you publish.`;
}

export const mealsWithoutDish = (count: number): string =>
  `${counted(count, 'meal has', 'meals have')} a diet with no dish.`;

/** The dishes of a cell: the usual one, the light one, those of special diets. */
export const dishesAt = (items: readonly MenuItem[], dayIndex: number, meal: string): MenuItem[] =>
  MENU_DIETS.flatMap(diet =>
    items.filter(item => item.dayIndex === dayIndex && item.meal === meal && item.diet === diet),
  );

/** A published week is not imported over: the next one is meant. */
export function importTarget(view: MenuView, week: MenuAnswer['week'], today: string): MenuTarget {
  if (view.kind === 'cycleWeek') return { cycleWeek: view.cycleWeek };
  // Counted from today and not from the week on screen: if this week started on 2026-03-02, it is
  // 2026-03-09.
  const next = addDaysIso(weekStartIso(today), 7);
  if (view.kind === 'cycle' || week?.status === 'published') return { weekStart: next };
  return { weekStart: view.weekStart };
}

/** "Mon lunch has no soft dish. Tue dinner has no special dish and 2 more" */
export function gapsInWords(gaps: readonly MenuGap[]): string {
  // At most three gaps are named and the rest only counted: five gaps give three sentences and
  // "and 2 more". An empty list would leave a lone full stop, so ask only when there is a gap.
  const named = gaps
    .slice(0, 3)
    .map(({ dayIndex, meal, diet }) => `${DAY_LABELS[dayIndex]} ${meal} has no ${diet} dish`);
  const more = gaps.length - named.length;
  return `${named.join('. ')}${more > 0 ? ` and ${more} more` : ''}.`;
}
