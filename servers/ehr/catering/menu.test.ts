import { expect, test } from 'vitest';
import { cateringService } from '#areas/catering/services/cateringService';
import { startWork } from '#ui/testing/startWork';

test('a menu keeps its prices and letters, whichever spreadsheet wrote it', async () => {
  await startWork('catering');
  const read = async (text: string, latin = false) => {
    const bytes = latin ? Uint8Array.from(text, letter => letter.charCodeAt(0)) : text;
    return cateringService.importMenu(new File([bytes], 'menu.csv'), { cycleWeek: 1, apply: false });
  };
  const commas = await read(
    'Day,Meal,Diet,Dish,Cost\nMonday,Lunch,Normal,Taro,"2,40"\n\nMonday,Dinner,Normal,Rice,"1,500"\n',
  );
  expect(commas.items).toMatchObject([{ dish: 'Taro', costPerServe: 2.4 }]);
  expect(commas.problems).toEqual([{ row: 4, message: 'Cost "1,500": 1500 or 1.5?' }]);
  const semicolons = await read('Day;Meal;Diet;Dish;Cost\r\nTuesday;Lunch;Soft;Pâté;K7.00\r\n', true);
  expect(semicolons.items).toMatchObject([{ dish: 'Pâté', costPerServe: 7, diet: 'soft' }]);
  // A quote without its end would take the dinner into the name of the lunch; a short row is no fault.
  const open = 'Day,Meal,Diet,Dish\nMonday,Lunch,Normal,"Taro\nMonday,Dinner,Normal,Rice\n';
  await expect(read(open)).rejects.toThrow('Line 2');
  const short = await read('Day,Meal,Diet,Dish,Cost\nMonday,Lunch,Normal,Taro\n');
  expect(short.items).toMatchObject([{ dish: 'Taro' }]);
});
