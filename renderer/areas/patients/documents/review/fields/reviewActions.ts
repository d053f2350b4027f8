import type { FieldPlace } from '../../../services/reviewRules';
import type { DraftChange } from '../../drafts/draftRules';

/** What the fields tell the dialog; the same functions as long as it is open, so that typing draws one card. */
export interface ReviewActions {
  change: (change: DraftChange) => void;
  /** Somebody works on this field now. */
  enter: (place: FieldPlace, page?: number) => void;
  /** Shows a page of the scan. */
  show: (page: number) => void;
}
