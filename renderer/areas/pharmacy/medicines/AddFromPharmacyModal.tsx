/*
 * Shows the medicines that the linked pharmacy offers as a searchable table and adds the ticked
 * ones to the facility's list. The candidates arrive in one answer together with the link state
 * and the pharmacy's name, and typing then narrows them here without another request. Ticks are
 * kept as ids apart from the search text, and those ids are all that is sent. The shared list
 * change says what follows a successful add.
 */
import { Button, Text } from '@mantine/core';
import { useState } from 'react';
import { asText, type Fields, idOf, listOf } from '#core/kit/answers';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { SearchBox } from '#ui/page/Toolbar';
import { DataTable } from '#ui/table/DataTable';
import { searchRows } from '#ui/table/registerRules';
import type { Column } from '#ui/table/tableRules';
import { pharmacyService } from '../services/pharmacyService';
import { endsWith, type ListChange } from './listChange';

/**
 * The brand is put in brackets only when there is one: generic A with brand B reads "A (B)", and
 * without a brand just "A".
 */
const listedAs = ({ suggestedGenericName, suggestedBrandName }: Fields) =>
  `${asText(suggestedGenericName)}${suggestedBrandName ? ` (${asText(suggestedBrandName)})` : ''}`;

/**
 * Search covers the pharmacy's own name and generic name, while the table shows the suggested
 * names, so a row can match a word that is not on screen.
 */
const namesOf = ({ name, genericName }: Fields) => `${asText(name)} ${asText(genericName)}`;

const columns: Column<Fields>[] = [
  { id: 'name', title: 'Will be listed as', value: listedAs, whole: true },
  { id: 'strength', title: 'Strength', value: row => asText(row.strength) },
  { id: 'form', title: 'Form', value: row => asText(row.dosageForm) },
];

/** Takes over medicines that the linked pharmacy has and the list lacks. */
export function AddFromPharmacyModal(change: ListChange) {
  const [typed, setTyped] = useState('');
  // Holds row ids as idOf gives them. While it is not empty the dialog counts as unsaved and the
  // Add button is enabled.
  const [ticked, setTicked] = useState<ReadonlySet<string>>(new Set());
  const candidates = useLoaded({
    load: async signal => {
      const answer = await pharmacyService.getFacilityDrugPharmacyCandidates(signal);
      // Only an explicit false means that no pharmacy is linked; an answer without that field
      // counts as linked.
      return {
        medicines: listOf(answer, 'medicines'),
        isLinked: answer.pharmacyLinked !== false,
        pharmacyName: asText(answer.pharmacyName),
      };
    },
  });
  const adding = useAction(
    async () => {
      // If the answer leaves out the counts, every ticked medicine is taken as added and none as
      // skipped.
      const { added = ticked.size, skipped = 0 } = await pharmacyService.addFacilityDrugsFromPharmacy([
        ...ticked,
      ]);
      // With 5 ticked, 3 added and 2 skipped this reads "3 added from the pharmacy (2 already
      // listed)". With none skipped the bracket is left out.
      return `${added} added from the pharmacy${skipped > 0 ? ` (${skipped} already listed)` : ''}`;
    },
    { ...endsWith(change), done: text => text, failed: 'Could not add the medicines' },
  );
  // Until the answer is there isLinked is undefined, which keeps the Add button out of the foot,
  // and the title falls back to "our pharmacy".
  const { medicines = [], isLinked, pharmacyName } = candidates.data ?? {};
  const shown = searchRows(medicines, typed, namesOf);
  return (
    <Dialog
      title={`Add from ${pharmacyName || 'our pharmacy'}`}
      size={760}
      onClose={change.onClose}
      unsaved={ticked.size > 0}
      busy={adding.busy}
      foot={leave => (
        <>
          <Button variant="default" onClick={leave} disabled={adding.busy}>
            Cancel
          </Button>
          {isLinked && medicines.length > 0 && (
            <Button loading={adding.busy} disabled={ticked.size === 0} onClick={() => adding.run()}>
              {ticked.size > 0 ? `Add ${ticked.size}` : 'Add'}
            </Button>
          )}
        </>
      )}
    >
      <ActionError of={adding} />
      <Loaded from={candidates} failed="Could not load the pharmacy's medicines">
        {() =>
          !isLinked ? (
            <Text mb="md">
              No pharmacy is linked. Link one in Settings → Facility & billing, then add its medicines here.
            </Text>
          ) : medicines.length === 0 ? (
            <Text mb="md">Every medicine at the pharmacy is already in your list.</Text>
          ) : (
            <>
              <SearchBox value={typed} onChange={setTyped} placeholder="Search the pharmacy's medicines…" />
              <DataTable
                label="Medicines of the pharmacy"
                rows={shown}
                columns={columns}
                rowKey={idOf}
                selected={ticked}
                onSelect={setTicked}
                filtered={typed.trim() !== ''}
                onClearFilters={() => setTyped('')}
                maxHeight={420}
              />
            </>
          )
        }
      </Loaded>
    </Dialog>
  );
}
