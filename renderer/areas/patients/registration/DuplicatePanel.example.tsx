import { duplicateOf } from '../services/patient';
import { DuplicatePanel } from './DuplicatePanel';

const nothing = () => {};

/** Somebody with a long name from a village with a long one: both answers must stay readable. */
export const LongNames = () => (
  <div style={{ width: 788, padding: 20 }}>
    <DuplicatePanel
      candidates={[
        duplicateOf({
          _id: '1',
          veltoId: 'VEL-100042',
          firstName: 'Theresa Margaret',
          lastName: 'Kerenga-Toua',
          dateOfBirth: '1974-02-14',
          gender: 'female',
          phoneCountryCode: '+675',
          phoneNumber: '70104729',
          village: 'Gerehu Stage Six, Waigani',
          matchType: 'demographic',
          atCurrentFacility: true,
        }),
      ]}
      busy={false}
      onUse={nothing}
      onCreateAnyway={nothing}
      onBack={nothing}
    />
  </div>
);
