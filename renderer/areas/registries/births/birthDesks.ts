/** Whose work the page of births serves: what each may do there, and what is asked for, differs. */
export type BirthDesk = 'doctor' | 'nurse' | 'frontdesk';

export type BirthsView = 'births' | 'newborns' | 'children' | 'vaccinations';

/** What other screens may ask of the page. */
export interface BirthsOptions {
  view?: BirthsView;
  /** The child whose record opens at once, by the identifier of their patient record. */
  patientId?: string;
}
