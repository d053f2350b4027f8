/*
 * Runs four separate reads for the report centre and holds the chosen category, which the cards
 * and the paged list are asked with. Each new answer of cards also adds to two collections,
 * templates and seen cards, so choosing one category does not take away what is known of the
 * others. Rows can then be named from the templates, and the category choice stays complete.
 */
import { useState } from 'react';
import { expectPage, type Fields } from '#core/kit/answers';
import { useLoaded } from '#ui/data/useLoaded';
import { type RegisterQuery, useRegister } from '#ui/table/useRegister';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { useGeoScope } from '../shared/useGeoScope';
import {
  reportCardEntry,
  reportCardsIn,
  reportCategories,
  reportCountersOf,
  reportTemplatesOf,
} from './reportRules';

const FILTERS = { frequency: '', status: '' };
const SIZE = 20;

/** What the report centre shows: counters, cards, the list, and the categories that narrow both. */
export function useReportCentre() {
  const { countryCode } = useGeoScope();
  const [category, setCategory] = useState('All');
  // "All" is a word of the screen only; the server is asked without a category instead.
  const named = category === 'All' ? undefined : category;

  const counters = useLoaded({
    choice: [countryCode],
    remember: 'surveillance report counters',
    load: async signal => reportCountersOf(await surveillanceApiClient.getReportsSummary({}, { signal })),
  });
  const cards = useLoaded({
    choice: [countryCode],
    remember: 'surveillance report cards',
    view: [named],
    load: async signal =>
      reportCardsIn(await surveillanceApiClient.getReportCards({ category: named }, { signal })),
  });
  const categories = useLoaded({
    load: signal => surveillanceApiClient.getReportCategories({}, { signal }),
  });
  // What the cards of one category know of their templates holds for the others too.
  const [templates, setTemplates] = useState(() => reportTemplatesOf([]));
  // The answer of cards that was last added to the collections, compared by identity.
  const [known, setKnown] = useState<readonly Fields[]>();
  const [categoriesSeen, setCategoriesSeen] = useState<readonly Fields[]>([]);
  // State is set while rendering, so React renders again before anything with the old collections
  // is shown. Remembering the answer is what ends this: without setKnown the condition would hold
  // on each pass, and React would give up with too many renders.
  if (cards.data && cards.data !== known) {
    setKnown(cards.data);
    setCategoriesSeen(seen => [...seen, ...(cards.data ?? [])]);
    // Newer cards are spread last, so they replace older knowledge of the same template.
    setTemplates(new Map([...templates, ...reportTemplatesOf(cards.data)]));
  }

  const list = useRegister({
    name: 'surveillance reports',
    choice: [named],
    filters: FILTERS,
    size: SIZE,
    ordered: true,
    load: async ({ page, limit, frequency, status }: RegisterQuery<typeof FILTERS>, signal?: AbortSignal) =>
      expectPage<Fields>(
        await surveillanceApiClient.getReports(
          { limit, page, frequency, status, category: named },
          { signal },
        ),
        'reports',
      ),
  });
  return {
    category,
    setCategory,
    counters,
    cards,
    entries: (cards.data ?? []).map(reportCardEntry),
    categories: reportCategories(categories.data, categoriesSeen),
    list,
    templates,
    // The three reads run side by side; the categories are not asked for again.
    reload: async () => {
      await Promise.all([counters.reload(), cards.reload(), list.reload()]);
    },
  };
}
