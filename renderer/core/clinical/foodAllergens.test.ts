/*
 * Runs allergy notes as people write them through `foodAllergyOf` with the usual list, and checks
 * both what a kitchen takes as certain and what it must ask about.
 */
import { expect, test } from 'vitest';
import { FOOD_ALLERGENS, foodAllergyOf } from './foodAllergens';

// Allergens stand in the order of the text, not of the list: "cashews; peanuts" gives "Tree nuts,
// Peanut". In "Bread, butter" the comma parts the two: "butter" leads to Milk, while "Bread" is no
// watched word and is asked about.
test.each([
  // As people write them, what it is for certain, what has to be asked about.
  ['Milk or products containing egg', 'Milk, Egg', ''],
  ['Egg and products containing strawberries', 'Egg', 'products containing strawberries'],
  ['Milk and other milk products', 'Milk', ''],
  ['Milk and other products', 'Milk', ''],
  ['Swelling: strawberries, mango', '', 'Swelling: strawberries, mango'],
  ['Rash (pineapple), egg', 'Egg', 'Rash (pineapple)'],
  ['Coughs when eating mango, egg', 'Egg', 'Coughs when eating mango'],
  ['Vomits after prawns and crab', 'Shellfish', ''],
  ['Hives from cashews; peanuts', 'Tree nuts, Peanut', ''],
  ['Peanuts, severe', 'Peanut', ''],
  ['Peanuts, swollen lips and difficulty breathing', 'Peanut', ''],
  ['Fish, severe anaphylactic reaction', 'Fish', ''],
  ['Eggs. Also kiwi', 'Egg', 'kiwi'],
  ['Egg plus kiwi', 'Egg', 'kiwi'],
  ['Soy/wheat/mango', 'Soya, Wheat', 'mango'],
  ['Tuna & taro', 'Fish', 'taro'],
  ['Shell fish (itchy mouth)', 'Shellfish', ''],
  ['Bread, butter', 'Milk', 'Bread'],
  ['Sesame oil, all over rash', 'Sesame', ''],
  ['Lactose intolerance, egg allergy', 'Milk, Egg', ''],
  ['Penicillin, rash', '', ''],
])('of "%s" a kitchen reads "%s", and asks about "%s"', (written, is, unclear) => {
  const found = foodAllergyOf(written, FOOD_ALLERGENS);
  // With nothing for a kitchen the result is undefined, which becomes two empty strings here, as
  // for "Penicillin, rash".
  expect([found?.is.join(', ') ?? '', found?.unclear.map(each => each.trim()).join(', ') ?? '']).toEqual([
    is,
    unclear,
  ]);
});
