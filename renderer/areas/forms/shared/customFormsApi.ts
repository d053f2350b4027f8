import { createContext, useContext } from 'react';
import { customFormsService, type FormBuilderApi } from '../services/customFormsService';

/** Whose forms the builder's screens work on: the facility's, unless somebody around them says otherwise. */
export const CustomFormsApiContext = createContext<FormBuilderApi>(customFormsService);

export const useCustomFormsApi = (): FormBuilderApi => useContext(CustomFormsApiContext);
