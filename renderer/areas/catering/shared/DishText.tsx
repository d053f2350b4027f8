import { dietLabel } from '../vocabulary';

interface DishTextProps {
  of: { diet: string; specialDiet: string; dish: string; note: string };
}

/** A dish as every menu names it: the usual one in bold, the others by whom they are for; with what the wards are told of it. */
export function DishText({ of: { diet, specialDiet, dish, note } }: DishTextProps) {
  return (
    <>
      {diet === 'normal' ? (
        <b>{dish}</b>
      ) : diet === 'soft' ? (
        <u>Soft: {dish}</u>
      ) : (
        <i>
          {specialDiet || dietLabel('special')}: {dish}
        </i>
      )}
      {note && <small>{note}</small>}
    </>
  );
}
