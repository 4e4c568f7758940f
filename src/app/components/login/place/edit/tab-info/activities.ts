/** The kinds of bars and restaurants in the register of the tax office; `@place_activity_` and the code name a text. */
export const ACTIVITIES: readonly string[] = [
    ...['167110', '167120', '167130', '167140', '167150', '167210', '167220', '167230', '167310', '167320'],
    ...['167410', '167420', '167430', '167440', '167450', '167460', '167470', '167510', '167520', '167600'],
    ...['167710', '167790', '168100', '168200', '168310', '168400'],
];
