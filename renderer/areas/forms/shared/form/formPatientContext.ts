import { type ComponentType, createContext } from 'react';
import type { FormInputProps } from '../formTypes';

interface FormOf {
  patientId: string | null;
  /** Who signed the entry that is looked at, and when. */
  signature?: string;
}

/** Whose form the fields below belong to. */
export const FormPatientContext = createContext<FormOf>({ patientId: null });

/** Inputs of the caller's own, by field type. */
export const FormInputsContext = createContext<Readonly<Record<string, ComponentType<FormInputProps>>>>({});
