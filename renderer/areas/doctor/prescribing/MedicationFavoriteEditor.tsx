/*
 * Edits one favorite in a dialog, or makes a new one, depending on whether the given favorite has
 * an identifier. Its values are turned into text as the starting point of `useDraft`, which gets
 * the check, the saving and the messages and hands back `field` to bind the inputs. Both ways of
 * saving go through `toFavorite`, with the typed values and the starting ones.
 */
import { Select, Textarea, TextInput } from '@mantine/core';
import { asText, idOf } from '#core/kit/answers';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { NumberText } from '#ui/inputs/NumberText';
import {
  createMedicationFavorite,
  type MedicationFavorite,
  updateMedicationFavorite,
} from '../services/medicationFavorites';
import { type Favorite, toFavorite } from './favoriteValues';
import { useVocabularies } from './useVocabularies';
import './prescribing.css';

/**
 * Unit, duration and instructions are not in here and may stay empty. A field added here should
 * carry `withAsterisk` below, which is set by hand.
 */
const NEEDED: [field: keyof Favorite, message: string][] = [
  ['name', 'Please enter a name for this favorite.'],
  ['medicationName', 'Please enter a medication name.'],
  ['dosage', 'Please enter the dosage.'],
  ['frequency', 'Please select a frequency.'],
  ['route', 'Please select a route.'],
];

/**
 * The pairs that remain are those whose value is blank, and they already have the shape of
 * entries. With a dosage of two spaces and the rest filled in, the result is `{ dosage: 'Please
 * enter the dosage.' }`; with nothing blank it is an empty object.
 */
const check = (favorite: Favorite): Problems<Favorite> =>
  Object.fromEntries(NEEDED.filter(([field]) => !favorite[field].trim()));

interface MedicationFavoriteEditorProps {
  /** With an identifier it is changed, else made. */
  favorite: MedicationFavorite;
  /**
   * Called after a successful save, before `onClose`.
   */
  onSaved: () => void;
  onClose: () => void;
}

/** A prescription to be used again, under a name of its own. */
export function MedicationFavoriteEditor({ favorite, onSaved, onClose }: MedicationFavoriteEditorProps) {
  const { frequencies, routes } = useVocabularies();
  // Decides the title of the dialog and whether saving updates or creates.
  const id = idOf(favorite);
  const text = (name: keyof Favorite) => asText(favorite[name]);
  // `medicineId` and `genericName` have no input below; they are carried along from the favorite.
  // A missing unit starts as 'mg', so the form opens with a unit that the user can see and change.
  const first: Favorite = {
    name: text('name'),
    medicationName: text('medicationName'),
    medicineId: text('medicineId'),
    genericName: text('genericName'),
    dosage: text('dosage'),
    dosageUnit: text('dosageUnit') || 'mg',
    frequency: text('frequency'),
    route: text('route'),
    duration: text('duration'),
    instructions: text('instructions'),
  };
  const draft = useDraft({
    first,
    check,
    // The starting values go along as well, so that `toFavorite` can tell what was typed from what
    // stood there; a new favorite is marked with `isNew`.
    save: values =>
      id
        ? updateMedicationFavorite(id, toFavorite(values, first))
        : createMedicationFavorite(toFavorite(values, first, { isNew: true })),
    done: 'Favorite saved',
    failed: 'Failed to save favorite.',
    // The caller hears of the saved favorite while the dialog is still open, then the dialog is
    // closed.
    onDone: () => {
      onSaved();
      onClose();
    },
  });
  const { field } = draft;
  return (
    <FormDialog
      title={id ? 'Edit favorite' : 'Save as favorite'}
      draft={draft}
      submit="Save favorite"
      onClose={onClose}
    >
      <TextInput label="Name" withAsterisk mb="md" placeholder="Adult pneumonia" {...field('name')} />
      <TextInput label="Medicine" withAsterisk mb="md" {...field('medicationName')} />
      <div className="rx-fields">
        <NumberText label="Dose" withAsterisk {...field('dosage')} />
        <TextInput label="Unit" {...field('dosageUnit')} />
        <TextInput
          label="Duration"
          inputMode="numeric"
          rightSection="days"
          rightSectionWidth={52}
          {...field('duration')}
        />
      </div>
      <div className="rx-fields" style={{ margin: '12px 0' }}>
        <Select label="Frequency" withAsterisk data={[...frequencies]} {...field('frequency')} />
        <Select label="Route" withAsterisk data={[...routes]} {...field('route')} />
      </div>
      <Textarea label="Instructions" autosize {...field('instructions')} />
    </FormDialog>
  );
}
