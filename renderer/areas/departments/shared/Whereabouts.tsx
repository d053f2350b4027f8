import { Tag } from '#ui/badges/Tag';
import { type Missed, whereaboutsText } from '../services/workspace/whereabouts';

export function Whereabouts({ of }: { of: Missed }) {
  const text = whereaboutsText(of);
  return text ? <Tag color="blue">{text}</Tag> : null;
}
