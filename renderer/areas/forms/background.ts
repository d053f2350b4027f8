import { type ClinicalForms, provideClinicalForms } from '#areas/patients/services/clinicalForms';
import { isAdminUser } from '#core/access/roleGroups';
import { listen } from '#core/events/windowEvents';
import { addFacilityLoader, getCurrentUser } from '#core/session/sessionStore';
import { provideBadge } from '#ui/shell/badges';
import { screen } from '#ui/shell/screen';
import { clinicalFormsService, type FormEntryList } from './services/clinicalFormsService';
import { FORM_REQUESTS_CHANGED_EVENT, formRequestsService } from './services/formRequestsService';
import {
  collectColumnBindings,
  DERIVED_FIELD_CODES,
  fieldsOfSection,
  isFieldVisible,
  validateRows,
} from './services/formRules';
import { refreshCustomFormsCache } from './services/offlineForms';

// The next hour may be without a connection: the facility's forms are fetched before anybody opens one.
addFacilityLoader(() => refreshCustomFormsCache({ force: true }));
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
  validateRows,
  collectColumnBindings,
  DERIVED_FIELD_CODES,
  ClinicalFormField: screen(async () => (await import('./shared/ClinicalFormField')).ClinicalFormField),
  PrintableFormHeader: screen(async () => (await import('./shared/PrintableFormHeader')).PrintableFormHeader),
};
provideClinicalForms(forms as ClinicalForms);

const COUNTED_EACH_MS = 120_000;

// Departments wait for an answer, wherever their administrator works.
provideBadge('formRequests', report => {
  if (!isAdminUser(getCurrentUser() ?? {})) return () => {};
  let isWanted = true;
  const count = async () => {
    const answer = await formRequestsService.listForFacility({ status: 'submitted' }).catch(() => undefined);
    // Who builds no forms is refused; the former number is better than none.
    if (isWanted && answer) report(answer.waiting);
  };
  void count();
  const timer = setInterval(() => void count(), COUNTED_EACH_MS);
  const stop = listen(FORM_REQUESTS_CHANGED_EVENT, () => void count());
  return () => {
    isWanted = false;
    clearInterval(timer);
    stop();
  };
});
