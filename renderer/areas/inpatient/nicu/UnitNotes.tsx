/*
 * Reads every page of one stay's newborn-unit vitals, has notedIn reduce them to notes and oxygen
 * changes, and lists these under the times they were recorded. A write to 'nicu-vitals' is
 * declared as a reason to load again.
 */
import { registryService } from '#areas/registries/services/registryService';
import { isRefusal } from '#core/http/ApiError';
import { readAllPages } from '#core/kit/allPages';
import type { Fields } from '#core/kit/answers';
import { formatDateTime } from '#core/kit/dates';
import { Loaded } from '#ui/data/Loaded';
import { useLoaded } from '#ui/data/useLoaded';
import { FactList } from '#ui/page/FactList';
import { notedIn } from './historyTexts';

/** What was written down beside the values in the newborn unit, in one stay. */
export function UnitNotes({ stayId }: { stayId: string }) {
  const notes = useLoaded({
    choice: [stayId],
    load: async signal => {
      const { rows } = await readAllPages<Fields>((page, limit) =>
        registryService.getNicuVitals(stayId, { page, limit }, signal),
      );
      return notedIn(rows);
    },
    changes: ['nicu-vitals'],
  });
  // While loading, data is undefined and the length test fails, so Loaded still draws. Errors
  // other than a refusal also reach it and show its failure text.
  if (notes.data?.length === 0 || isRefusal(notes.error)) return null;
  return (
    <Loaded from={notes} failed="The notes of the newborn unit could not be loaded.">
      {rows => <FactList facts={rows.map(({ at, text }) => [`Noted ${formatDateTime(at)}`, text, true])} />}
    </Loaded>
  );
}
