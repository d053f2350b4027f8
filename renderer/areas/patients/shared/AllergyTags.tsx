/*
 * Turns one allergy state into what a list row shows: a marker of its own for "not asked", one
 * quiet phrase for the other states without names, or a warning tag for each named allergy.
 */
import { IconAlertTriangle } from '@tabler/icons-react';
import { type AllergyState, allergiesInWords, allergyText } from '#core/clinical/allergyState';
import { Tag } from '#ui/badges/Tag';
import './allergy-tags.css';

/** A patient's allergies in a row of a list; "not asked" and "none" never look alike. */
export function AllergyTags({ of: state }: { of: AllergyState }) {
  if (state.kind === 'notAsked') return <span className="pt-not-asked">Not asked</span>;
  // A failed load gets its own words, so it doesn't read like an answer about the patient.
  if (state.kind !== 'named')
    return (
      <span className="pt-allergy-tags" data-quiet>
        {state.kind === 'failed' ? 'Not known here' : allergiesInWords(state)}
      </span>
    );
  return (
    <span className="pt-allergy-tags">
      {state.allergies.map(allergy => (
        <Tag key={allergyText(allergy)}>
          <IconAlertTriangle size={12} aria-hidden /> {allergyText(allergy)}
        </Tag>
      ))}
    </span>
  );
}
