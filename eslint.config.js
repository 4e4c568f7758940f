import tseslint from 'typescript-eslint';

/** Who may import whom: pages > components > modules > modules/model > wire; server > wire and modules/model. */
const forbid = (files, ...patterns) => ({
    files,
    ignores: ['**/*.spec.ts', '**/testing/**'],
    rules: {
        'no-restricted-imports': [
            'error',
            { patterns: [{ regex: patterns.join('|'), message: 'The house does not allow this direction.' }] },
        ],
    },
});

/** The toolkit's parts come from `modules/common/toolkit.ts`, which starts it. */
const ABOVE_COMPONENTS = ['/pages/', '/server/', '/demo/', '^@ionic/(?!angular/ion-icon)'];

/** What the oldest browsers of `.browserslistrc` don't know. The build mends syntax, but adds no functions. */
const TOO_NEW = [
    'any|canParse|checkVisibility|fromAsync|groupBy|isSubsetOf|requestIdleCallback|startViewTransition|timeout',
    'toReversed|toSorted|toSpliced|withResolvers',
].join('|');
const MESSAGE = 'Some browsers of guests lack this.';

export default tseslint.config(
    {
        ignores: [
            'dist/**',
            'data/**',
            'pictures/**',
            '.angular/**',
            'node_modules/**',
            'public/**',
            '**/*.js',
            '**/*.mjs',
        ],
    },
    ...tseslint.configs.recommended,
    {
        languageOptions: {
            parserOptions: {
                project: ['./tsconfig.json', './tsconfig.spec.json'],
                tsconfigRootDir: import.meta.dirname,
            },
        },
        rules: {
            '@typescript-eslint/no-floating-promises': 'error',
            '@typescript-eslint/no-unused-vars': [
                'error',
                { argsIgnorePattern: '^_', varsIgnorePattern: '^_', caughtErrors: 'none' },
            ],
            '@typescript-eslint/no-unsafe-declaration-merging': 'off',
            eqeqeq: ['error', 'always', { null: 'ignore' }],
            'prefer-const': 'error',
        },
    },
    {
        files: ['src/**/*.ts', 'wire/**/*.ts'],
        ignores: ['**/*.spec.ts', '**/testing/**'],
        rules: {
            'no-restricted-syntax': [
                'error',
                {
                    selector: `CallExpression > MemberExpression.callee[property.name=/^(${TOO_NEW})$/]`,
                    message: MESSAGE,
                },
                { selector: 'Literal[regex.pattern=/\\(\\?<[!=]/]', message: MESSAGE },
            ],
        },
    },
    forbid(['wire/**/*.ts'], '^\\.\\./', '^[^.]'),
    forbid(['src/app/modules/**/*.ts'], '/components/', '/pages/', '/server/', '/demo/'),
    // The last rule for a file replaces the others: the model's own come after, for its tables and for its folders.
    forbid(['src/app/modules/model/*.ts'], '^\\.\\./', '^@angular', '^@ionic'),
    forbid(['src/app/modules/model/*/*.ts'], '^\\.\\./\\.\\./', '^@angular', '^@ionic'),
    forbid(['src/app/components/**/*.ts'], ...ABOVE_COMPONENTS),
    // Among the components: common < model < reports < login, and guests load nothing of the staff's.
    ...Object.entries({
        common: ['model', 'reports', 'login', 'guest', 'delivery'],
        model: ['reports', 'login', 'guest', 'delivery'],
        reports: ['login', 'guest', 'delivery'],
        guest: ['reports', 'login', 'delivery'],
    }).map(([folder, above]) =>
        forbid([`src/app/components/${folder}/**/*.ts`], ...ABOVE_COMPONENTS, `^(\\.\\./)+(${above.join('|')})/`),
    ),
    forbid(['src/app/pages/**/*.ts'], '/server/', '/demo/', '^@ionic'),
    forbid(['server/**/*.ts'], '/components/', '/pages/', '/modules/(?!model)'),
);
