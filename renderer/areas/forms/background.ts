import { lazy } from 'react';
import { type ClinicalForms, provideClinicalForms } from '#areas/patients/services/clinicalForms';
import { setFacilityLoader } from '#core/session/sessionStore';
import { clinicalFormsService, type FormEntryList } from './services/clinicalFormsService';
import {
  collectColumnBindings,
  DERIVED_FIELD_CODES,
  fieldsOfSection,
  isFieldVisible,
} from './services/formRules';
import { refreshCustomFormsCache } from './services/offlineForms';

// The next hour may be without a connection: the facility's forms are fetched before anybody opens one.
setFacilityLoader(() => refreshCustomFormsCache({ force: true }));
void refreshCustomFormsCache();

const { getDefinition, getContext, listEntries, addEntry, openPrintable } = clinicalFormsService;

// The sheet reads the same definitions by fewer of their fields.
const forms: Record<keyof ClinicalForms, unknown> = {
  getDefinition,
  getContext,
  listEntries,
  addEntry,
  openPrintable,
  // The service has taken the list apart already.
  unwrapRowsMeta: (entries: FormEntryList) => entries,
  fieldsOfSection,
  isFieldVisible,
  collectColumnBindings,
  DERIVED_FIELD_CODES,
  ClinicalFormField: lazy(async () => {
    const { ClinicalFormField } = await import('./shared/ClinicalFormField');
    return { default: ClinicalFormField };
  }),
  PrintableFormHeader: lazy(async () => {
    const { PrintableFormHeader } = await import('./shared/PrintableFormHeader');
    return { default: PrintableFormHeader };
  }),
};
provideClinicalForms(forms as ClinicalForms);
