/** In these the doctor of the case examines; a returned case is one of them again. */
export const DOCTOR_EDITABLE_STATUSES = ['assigned', 'in_progress'];
/** Nobody has finished the examination: it can be given to another doctor. */
export const UNEXAMINED_STATUSES = ['pending', ...DOCTOR_EDITABLE_STATUSES];
/** Until the findings are reviewed, the body stays: it may be needed again. */
export const PRE_REVIEW_POSTMORTEM_STATUSES = [...UNEXAMINED_STATUSES, 'completed'];
/** In these a case still has to be worked on. */
export const ACTIVE_POSTMORTEM_STATUSES = [...PRE_REVIEW_POSTMORTEM_STATUSES, 'reviewed'];
