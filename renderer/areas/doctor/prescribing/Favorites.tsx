/*
 * Lists the doctor's saved prescriptions and lets them be taken, edited, removed or added. Taking
 * one hands it to the prescriptions object passed in, which also supplies the current draft for
 * saving a new one. Editing and adding share one editor, opened by whatever favorite is held in
 * state. Both a save and a removal reload the list, so the rows come from the server and are not
 * patched locally.
 */
import { ActionIcon, Button, UnstyledButton } from '@mantine/core';
import { IconPencil, IconStar, IconX } from '@tabler/icons-react';
import { useState } from 'react';
import { medicineFactsOf, medicineText } from '#core/clinical/medicineFacts';
import { idOf } from '#core/kit/answers';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import {
  deleteMedicationFavorite,
  listMedicationFavorites,
  type MedicationFavorite,
} from '../services/medicationFavorites';
import { MedicationFavoriteEditor } from './MedicationFavoriteEditor';
import type { Prescriptions } from './usePrescriptions';

/** The doctor's own usual prescriptions; each shows all its parts before it is taken. */
export function Favorites({ of }: { of: Prescriptions }) {
  // Holds either a saved row or the present draft; undefined means that the editor is closed.
  const [edited, setEdited] = useState<MedicationFavorite>();
  const favorites = useLoaded({ load: listMedicationFavorites, changes: ['medication-favorites'] });
  // A single action serves all rows, so while one removal runs the remove buttons of every row are
  // disabled.
  const removing = useAction((id: string) => deleteMedicationFavorite(id), {
    reload: favorites,
    done: 'Favorite removed',
  });
  const { draft } = of;
  // The draft in the shape of a favorite, rebuilt on each render. It carries no id, unlike a row
  // from the list. An empty duration must become undefined, because Number('') would turn it into
  // 0; a typed "7" becomes 7.
  const present: MedicationFavorite = {
    medicationName: draft.drug,
    medicineId: draft.medicineId ?? undefined,
    dosage: draft.dose,
    dosageUnit: draft.doseUnit,
    frequency: draft.frequency,
    route: draft.route,
    duration: draft.duration ? Number(draft.duration) : undefined,
    instructions: draft.instructions,
  };
  // Each row is keyed and removed by its id, while taking and editing pass the whole favorite.
  // Saving is offered only once the draft names a medicine. Closing the editor clears the state,
  // which removes it from the page, so the next opening starts from the favorite chosen then.
  return (
    <section aria-label="Favorites">
      <ActionError of={removing} />
      <Loaded
        from={favorites}
        failed="Your favorites could not be loaded."
        empty={<p className="rx-more">Write a medicine and save it here to prescribe it with one press.</p>}
      >
        {rows => (
          <ul className="rx-found rx-favorites" aria-label="Your favorites">
            {rows.map(favorite => (
              <li key={idOf(favorite)}>
                <UnstyledButton onClick={() => of.takeFavorite(favorite)}>
                  <strong>{favorite.name}</strong>
                  <small>{medicineText(medicineFactsOf(favorite))}</small>
                </UnstyledButton>
                <ActionIcon aria-label={`Edit ${favorite.name}`} onClick={() => setEdited(favorite)}>
                  <IconPencil size={16} />
                </ActionIcon>
                <ActionIcon
                  aria-label={`Remove ${favorite.name}`}
                  disabled={removing.busy}
                  onClick={() => removing.run(idOf(favorite))}
                >
                  <IconX size={16} />
                </ActionIcon>
              </li>
            ))}
          </ul>
        )}
      </Loaded>
      {draft.drug && (
        <Button
          variant="subtle"
          size="compact-sm"
          m="xs"
          leftSection={<IconStar size={14} />}
          onClick={() => setEdited(present)}
        >
          Save as favorite
        </Button>
      )}
      {edited && (
        <MedicationFavoriteEditor
          favorite={edited}
          onSaved={() => void favorites.reload()}
          onClose={() => setEdited(undefined)}
        />
      )}
    </section>
  );
}
