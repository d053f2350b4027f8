import { type ComponentType, createContext } from 'react';
import type { FormInputProps } from '../formTypes';

/** Whose form the fields below belong to. */
export const FormPatientContext = createContext<{ patientId: string | null }>({ patientId: null });

/** Inputs of the caller's own, by field type. */
export const FormInputsContext = createContext<Readonly<Record<string, ComponentType<FormInputProps>>>>({});
