import { type ComponentType, useSyncExternalStore } from 'react';
import type { Fields } from '#core/kit/answers';

/** A field of a clinical form, as far as a sheet of observations reads it. */
export interface SheetField {
  code: string;
  label: string;
  type: string;
  unit?: string;
  required?: boolean;
  options?: { value: string; label: string }[];
  [more: string]: unknown;
}

export interface SheetDefinition {
  formName?: string;
  sections?: { key: string; note?: string; repeating?: boolean }[];
  fields?: SheetField[];
  [more: string]: unknown;
}

export interface SheetPatient {
  patientId: string;
  admissionId?: string;
}

/** What the sheet needs of the clinical forms; they hand it over when they load. */
export interface ClinicalForms {
  getDefinition: (formCode: string) => Promise<unknown>;
  getContext: (formCode: string, patient: SheetPatient) => Promise<unknown>;
  listEntries: (formCode: string, patient: SheetPatient) => Promise<unknown>;
  addEntry: (formCode: string, row: Fields) => Promise<unknown>;
  openPrintable: (formCode: string, patient: SheetPatient) => Promise<{ ok: boolean; error?: string }>;
  unwrapRowsMeta: (answer: unknown) => { rows: Fields[]; meta: Fields };
  fieldsOfSection: (definition: SheetDefinition, sectionKey: string) => SheetField[];
  isFieldVisible: (field: SheetField, answers: Fields) => boolean;
  /** What is wrong with lines, by place and field: what is missing, and what the form itself calls impossible. */
  validateRows: (
    columns: readonly SheetField[],
    rows: readonly Fields[],
  ) => Readonly<Record<number, Readonly<Record<string, string>>>>;
  collectColumnBindings: (definition: SheetDefinition, answers: Fields) => Fields;
  /** Filled from the patient's record, so that nobody types them. */
  DERIVED_FIELD_CODES: readonly string[];
  ClinicalFormField: ComponentType<{
    field: SheetField;
    value: unknown;
    error?: string;
    disabled?: boolean;
    onChange: (code: string, value: unknown) => void;
  }>;
  PrintableFormHeader: ComponentType<{ context: unknown }>;
}

let forms: ClinicalForms | undefined;
const waiting = new Set<() => void>();

export function provideClinicalForms(given: ClinicalForms | undefined): void {
  forms = given;
  for (const changed of waiting) changed();
}

const subscribe = (changed: () => void) => {
  waiting.add(changed);
  return () => waiting.delete(changed);
};

export const useClinicalForms = (): ClinicalForms | undefined => useSyncExternalStore(subscribe, () => forms);
