import type { Enrolment } from '#areas/departments/services/enrolment';
import type { StoredSessionUser } from '#core/session/sessionStore';

/** What a clinic's part of an enrolled patient's record gets. */
export interface SpecialtyPanelProps {
  departmentId: string;
  enrolment: Enrolment;
  canEdit: boolean;
  user: StoredSessionUser;
  /** The department's clinic: "dental", "sti". */
  specialtyModule: string;
  /** After each change that was saved: what stands around is loaded anew. */
  onChanged: () => void;
  /** Opens the form for the first tumour at once. */
  autoAddTumour?: boolean;
}

/** A patient chosen in a clinic's register. */
export interface SpecialtyRegisterSelection {
  /** The enrolment. */
  id: string;
  autoAdd?: boolean;
}

/** What a clinic's register or board of all its patients gets. */
export interface SpecialtyRegisterProps {
  departmentId: string;
  onSelect: (selection: SpecialtyRegisterSelection) => void;
  canExport: boolean;
  user: StoredSessionUser;
  /** Only the patients of this case officer. */
  officerId?: string;
  /** May enrol patients. */
  canRegister?: boolean;
  canEdit?: boolean;
}
