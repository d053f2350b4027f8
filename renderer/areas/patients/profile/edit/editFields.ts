import { formatDay } from '#core/kit/dates';
import type { RecordPart } from '#ui/dialogs/meanwhileRules';
import { EDUCATION_LEVELS, EMPLOYMENT_STATUSES, gender, maritalStatus } from '../../vocabulary';
import type { EditTextField, PatientEditForm } from './editRules';

export interface EditField {
  field: EditTextField;
  label: string;
  type?: string;
  options?: readonly (string | { value: string; label: string })[];
}

const BLOOD_GROUPS = ['A+', 'A-', 'B+', 'B-', 'AB+', 'AB-', 'O+', 'O-'];

const text = (field: EditTextField, label: string, type?: string): EditField => ({ field, label, type });
const choice = (field: EditTextField, label: string, options: EditField['options']): EditField => ({
  field,
  label,
  options,
});

interface EditSection {
  title: string;
  /** How to reach somebody and who pays: the billing office changes that alone. */
  isContact?: boolean;
  fields: readonly EditField[];
}

/** The form's fields in their order; some have a control of their own and stand in the dialog itself. */
export const EDIT_SECTIONS: readonly EditSection[] = [
  {
    title: 'Person',
    fields: [
      text('firstName', 'First name'),
      text('middleName', 'Middle name'),
      text('lastName', 'Last name'),
      text('dateOfBirth', 'Date of birth', 'date'),
      choice('gender', 'Gender', gender.options),
      choice('maritalStatus', 'Marital status', maritalStatus.options),
      text('placeOfBirth', 'Place of birth'),
      text('nationality', 'Nationality'),
      text('ethnicity', 'Ethnicity'),
      text('religion', 'Religion'),
    ],
  },
  {
    title: 'Contact',
    isContact: true,
    fields: [
      text('phoneCountryCode', 'Country code', 'tel'),
      text('phoneNumber', 'Phone', 'tel'),
      text('alternatePhone', 'Other phone', 'tel'),
      text('email', 'E-mail', 'email'),
      text('address', 'Address'),
      text('village', 'Village'),
      text('island', 'Island'),
      text('geoWard', 'Ward (area)'),
      text('llg', 'LLG'),
      text('district', 'District'),
      text('state', 'Province or state'),
      text('lat', 'Latitude'),
      text('long', 'Longitude'),
    ],
  },
  {
    title: 'Emergency contact',
    isContact: true,
    fields: [
      text('emergencyContactName', 'Contact’s name'),
      text('emergencyContactRelationship', 'Relationship'),
      text('emergencyContactPhone', 'Contact’s phone', 'tel'),
    ],
  },
  {
    title: 'Identity documents',
    fields: [
      text('nationalId', 'National ID'),
      text('passportNumber', 'Passport'),
      text('birthCertificateNumber', 'Birth certificate'),
      text('driverLicenseNumber', 'Driver’s licence'),
      text('npfNumber', 'NPF number'),
      text('voterId', 'Voter ID'),
    ],
  },
  {
    title: 'Work and insurance',
    isContact: true,
    fields: [
      text('occupation', 'Occupation'),
      choice('educationLevel', 'Education', EDUCATION_LEVELS),
      choice('employmentStatus', 'Employment', EMPLOYMENT_STATUSES),
      text('employerName', 'Employer'),
      text('employerAddress', 'Employer’s address'),
      text('insuranceProvider', 'Insurance'),
      text('insurancePolicyNumber', 'Policy number'),
    ],
  },
];

export const HEALTH_FIELDS: readonly EditField[] = [
  choice('bloodGroup', 'Blood group', BLOOD_GROUPS),
  choice('condition', 'Condition', [
    { value: 'stable', label: 'Stable' },
    { value: 'warning', label: 'Warning' },
    { value: 'critical', label: 'Critical' },
  ]),
];

const TOGETHER: readonly RecordPart<PatientEditForm>[] = [
  { label: 'Phone', fields: ['phoneCountryCode', 'phoneNumber'] },
  {
    label: 'Date of birth',
    fields: ['dateOfBirth', 'dateOfBirthEstimated'],
    text: ({ dateOfBirth, dateOfBirthEstimated }) =>
      dateOfBirth && `${formatDay(dateOfBirth)}${dateOfBirthEstimated ? ' (estimated)' : ''}`,
  },
  {
    label: 'Address',
    fields: ['address', 'village', 'lat', 'long', 'regionCode', 'districtCode'],
    text: ({ address, village }) => [address, village].filter(Boolean).join(', '),
  },
];

/** As the record is compared with what a colleague has saved: what belongs together is chosen together. */
export const EDIT_PARTS: readonly RecordPart<PatientEditForm>[] = [
  ...TOGETHER,
  ...[...EDIT_SECTIONS.flatMap(({ fields }) => fields), ...HEALTH_FIELDS]
    .filter(({ field }) => !TOGETHER.some(({ fields }) => fields.includes(field)))
    .map(({ field, label }) => ({ label, fields: [field] })),
];
