/*
 * Lays out a preference card as labelled facts. Gaps are spelled out in words, except for the
 * special instructions, which are passed on as they are. An allergy text puts a critical tag
 * beside the antibiotics and leaves their name readable.
 */
import { Tag } from '#ui/badges/Tag';
import { FactList } from '#ui/page/FactList';
import { type CardItem, cardItemName, type PreferenceCard } from '../services/theatreRecords';

/**
 * An empty list joins to an empty string, which is what brings up the fallback.
 */
const itemsText = (items: readonly CardItem[]) => items.map(cardItemName).join(', ') || 'None specified';

interface PreferenceFactsProps {
  of: PreferenceCard;
  /** Why the antibiotics of the card are not for this patient. */
  allergy?: string;
}

/** What a surgeon wants to find in theatre. */
export const PreferenceFacts = ({ of: card, allergy }: PreferenceFactsProps) => (
  <FactList
    facts={[
      ['Instruments', itemsText(card.instruments), true],
      ['Equipment', itemsText(card.equipment), true],
      ['Patient Position', card.patientPosition || 'Not specified'],
      [
        'Antibiotics',
        <>
          {card.antibiotics || 'Not specified'} {allergy && <Tag color="critical">{allergy}</Tag>}
        </>,
        allergy !== undefined,
      ],
      ['Sutures', card.sutures || 'Not specified'],
      ['Drains', card.drains || 'Not specified'],
      ['Special Instructions', card.specialInstructions, true],
    ]}
  />
);
