/** "1 bed", "2 beds", "1,200 beds"; a plural of its own is given: "1 person", "2 people". */
export const counted = (count: number, one: string, many = `${one}s`): string =>
  `${count.toLocaleString('en')} ${count === 1 ? one : many}`;
