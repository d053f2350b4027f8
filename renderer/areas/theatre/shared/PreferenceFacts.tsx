import { FactList } from '#ui/page/FactList';
import { type CardItem, cardItemName, type PreferenceCard } from '../services/theatreRecords';

const itemsText = (items: readonly CardItem[]) => items.map(cardItemName).join(', ') || 'None specified';

/** What a surgeon wants to find in theatre. */
export const PreferenceFacts = ({ of: card }: { of: PreferenceCard }) => (
  <FactList
    facts={[
      ['Instruments', itemsText(card.instruments), true],
      ['Equipment', itemsText(card.equipment), true],
      ['Patient Position', card.patientPosition || 'Not specified'],
      ['Antibiotics', card.antibiotics || 'Not specified'],
      ['Sutures', card.sutures || 'Not specified'],
      ['Drains', card.drains || 'Not specified'],
      ['Special Instructions', card.specialInstructions, true],
    ]}
  />
);
