/*
 * Searches the formulary while somebody types and lists what it finds, with standing and known
 * allergies on the row. The text belongs to the caller; the results are loaded here from its
 * trimmed form, from two letters on. Choosing a row calls `of.pick` with the entry, and the last
 * row calls `of.write` with the typed text. That last row is also there when nothing was found or
 * the loading failed, so a medicine can still be prescribed by name.
 */
import { TextInput, UnstyledButton } from '@mantine/core';
import { IconAlertTriangle, IconSearch } from '@tabler/icons-react';
import { type KeyboardEvent, useRef } from 'react';
import {
  type FormularyEntry,
  searchPrescribableDrugs,
} from '#areas/pharmacy/services/facilityFormularyCache';
import { knownAllergyTo } from '#areas/pharmacy/services/medicineChecks';
import { splitDrugStrength } from '#areas/pharmacy/services/medicineNames';
import type { AllergyState } from '#core/clinical/allergyState';
import { genericName, wordedDose } from '#core/clinical/medicineFacts';
import { Tag } from '#ui/badges/Tag';
import { LoadFailed } from '#ui/data/Loaded';
import { SkeletonRows } from '#ui/data/SkeletonRows';
import { useLoaded } from '#ui/data/useLoaded';
import type { Prescriptions } from './usePrescriptions';

/**
 * Asked of the search and compared with the length of the answer: a list of exactly 20 is taken as
 * cut off and tells the user to type more, 19 is taken as complete.
 */
const MOST = 20;
/**
 * A status that is not listed here gets no tag.
 */
const STANDINGS: Record<string, [label: string, color: string]> = {
  restricted: ['Restricted', 'warning'],
  non_formulary: ['Not on formulary', 'neutral'],
};

/**
 * The field is controlled: `text` comes from the caller, and each keystroke goes back through
 * `onText`.
 */
interface MedicineSearchProps {
  of: Prescriptions;
  /**
   * Compared with each row that is found, so an allergy shows before the medicine is chosen.
   */
  allergies: AllergyState;
  text: string;
  onText: (text: string) => void;
  label?: string;
  placeholder?: string;
}

/**
 * A row knows only its own entry and whether it is the chosen one; what picking does is decided by
 * the list.
 */
interface FoundProps {
  entry: FormularyEntry;
  allergies: AllergyState;
  isChosen: boolean;
  onPick: () => void;
}

/** Name, strength, form and use: rows that look alike differ in more than their place. */
function Found({ entry, allergies, isChosen, onPick }: FoundProps) {
  // Brand, class and status may be missing. Brand and class go into the allergy check as empty
  // text then, and the row leaves out what it does not have.
  const { name, brandName, strength, dosageForm, use, formularyStatus, drugClass } = entry;
  const standing = STANDINGS[formularyStatus ?? ''];
  const allergy = knownAllergyTo(
    { drug: name, brand: brandName ?? '', drugClass: drugClass ?? '' },
    allergies,
  );
  return (
    <li>
      <UnstyledButton aria-current={isChosen || undefined} onClick={onPick}>
        <strong>{genericName(name)}</strong> {wordedDose(strength)} {dosageForm}
        <small>
          {[brandName?.toUpperCase(), use].filter(Boolean).join(' · ')}
          {standing && <Tag color={standing[1]}>{standing[0]}</Tag>}
        </small>
        {allergy && (
          <em>
            <IconAlertTriangle size={14} aria-hidden="true" />
            {allergy}
          </em>
        )}
      </UnstyledButton>
    </li>
  );
}

/** Finds a medicine of the formulary. The list stays open, and Enter never takes what nobody chose. */
export function MedicineSearch(props: MedicineSearchProps) {
  const {
    of,
    allergies,
    text,
    onText,
    label = 'Medicine',
    placeholder = 'Medicine, from two letters',
  } = props;
  // Spaces around the text neither count towards the two letters nor start another search, and
  // "Prescribe as written" takes the name without them.
  const typed = text.trim();
  const list = useRef<HTMLUListElement>(null);
  const found = useLoaded({
    view: [typed],
    when: typed.length >= 2,
    // Only names and standing are needed for the rows, so the prices are not asked for here.
    load: () => searchPrescribableDrugs(typed, MOST, { prices: false }),
  });
  // With fewer than two letters no options are left, even if `found` still holds those of an
  // earlier text.
  const options = typed.length >= 2 ? (found.data?.options ?? []) : [];

  // Moves the focus through the buttons of the list with the arrow keys. It listens on the element
  // around both field and list, so it also works from the text field.
  const move = (event: KeyboardEvent) => {
    // Other keys give undefined and are left to the browser.
    const by = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (!by) return;
    const buttons = [...(list.current?.querySelectorAll('button') ?? [])];
    // In the text field no button has the focus and `indexOf` gives -1: down leads to index 0, the
    // first row, while up leads to -2, where there is none. Up on the first row gives -1 and down
    // on the last one goes past the end, so the focus stays.
    const next = buttons[buttons.indexOf(document.activeElement as HTMLButtonElement) + by];
    if (!next) return;
    // Only when the focus does move; otherwise the arrow keeps its usual effect.
    event.preventDefault();
    next.focus();
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the arrows only move the focus between its buttons
    <div className="rx-search" onKeyDown={move}>
      <TextInput
        aria-label={label}
        placeholder={placeholder}
        leftSection={<IconSearch size={16} />}
        autoComplete="off"
        value={text}
        onChange={event => onText(event.currentTarget.value)}
        onKeyDown={event => {
          // Enter in a text field would submit the form around it.
          if (event.key === 'Enter') event.preventDefault();
        }}
      />
      {typed.length >= 2 && found.loading && <SkeletonRows />}
      {typed.length >= 2 && !found.data && Boolean(found.error) && (
        <LoadFailed error={found.error} what="The medicines could not be loaded." onRetry={found.reload} />
      )}
      {typed.length >= 2 && !found.loading && (
        <ul className="rx-found" aria-label="Medicines found" ref={list}>
          {options.map(entry => (
            <Found
              key={entry.key}
              entry={entry}
              allergies={allergies}
              isChosen={
                of.draft.rxFormulary !== null &&
                of.draft.medicineId === entry.id &&
                splitDrugStrength(of.draft.drug).name === entry.name
              }
              onPick={() => of.pick(entry)}
            />
          ))}
          {options.length === MOST && (
            <li className="rx-more">The first {MOST}. Type more to find others.</li>
          )}
          <li>
            <UnstyledButton onClick={() => of.write(typed)}>
              <small>
                {!found.data
                  ? 'Without the list, write the whole name.'
                  : options.length === 0
                    ? `Nothing found for “${typed}”.`
                    : 'None of these?'}{' '}
                Prescribe as written:
              </small>
              {typed}
            </UnstyledButton>
          </li>
        </ul>
      )}
    </div>
  );
}
