import { dietLabel } from '../vocabulary';

interface DishTextProps {
  of: { diet: string; specialDiet: string; dish: string };
}

/** A dish as every menu names it: the usual one in bold, the others by whom they are for. */
export function DishText({ of: { diet, specialDiet, dish } }: DishTextProps) {
  if (diet === 'normal') return <b>{dish}</b>;
  if (diet === 'soft') return <u>Soft: {dish}</u>;
  return (
    <i>
      {specialDiet || dietLabel('special')}: {dish}
    </i>
  );
}
