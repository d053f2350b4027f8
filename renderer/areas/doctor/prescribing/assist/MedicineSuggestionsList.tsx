import { UnstyledButton } from '@mantine/core';
import { IconPlus } from '@tabler/icons-react';
import type { MedicineSuggestion } from '#areas/pharmacy/services/medicationOrdersService';
import type { AllergyState } from '#core/clinical/allergyState';
import type { ChildWeight } from '../childWeight';
import {
  describeCheckedPatient,
  filterSuggestions,
  suggestionDoseText,
  suggestionLabel,
  suggestionSourceTag,
} from './medicineSuggestions';
import type { MedicineSuggestions } from './useAssist';

interface MedicineSuggestionsListProps extends MedicineSuggestions {
  /** What this screen knows of the patient's allergies. */
  allergies?: AllergyState;
  /** Of a child. */
  weight?: ChildWeight;
  /** The medicine's name as far as it is typed. */
  query: string;
  onPick: (suggestion: MedicineSuggestion) => void;
}

/** Medicines that are usual for the diagnoses, and those that this patient must not have. */
export function MedicineSuggestionsList(props: MedicineSuggestionsListProps) {
  const { patient, allergies, weight, query, onPick } = props;
  const suggestions = filterSuggestions(props.suggestions, query);
  const notSuggested = filterSuggestions(props.notSuggested, query);
  if (suggestions.length === 0 && notSuggested.length === 0) return null;
  const diagnoses = [...new Set(suggestions.flatMap(each => each.diagnoses))];
  const checked = describeCheckedPatient(patient, allergies, weight);
  return (
    <section className="rx-suggested" aria-label="Suggested medicines">
      {suggestions.length > 0 && <small>Suggested for {diagnoses.join(', ')}</small>}
      {checked && <small>{checked}</small>}
      {suggestions.map(each => (
        <UnstyledButton
          key={each.medicationName}
          // The text in the medicine's field stays under the cursor.
          onMouseDown={event => event.preventDefault()}
          onClick={() => onPick(each)}
        >
          <IconPlus size={14} aria-hidden="true" />
          {suggestionLabel(each)} <small>{suggestionSourceTag(each)}</small>
          {suggestionDoseText(each, weight) && <small>{suggestionDoseText(each, weight)}</small>}
          {each.warnings && each.warnings.length > 0 && <em>⚠ {each.warnings.join('; ')}</em>}
        </UnstyledButton>
      ))}
      {notSuggested.map(({ medicationName, reason }) => (
        <small key={medicationName}>
          Not suggested: {medicationName} ({reason})
        </small>
      ))}
    </section>
  );
}
