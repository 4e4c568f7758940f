type Letter = readonly [subject: string, text: string];

/**
 * The mails that accounts get: `{word}` is what each is about, `{venue}` who sends for somebody. A password has a line of
 * its own, so that nobody copies a full stop with it. The link stands below the text.
 */
export const letters = {
    activate: {
        ES: ['Activa tu cuenta de Zentabo', 'Abre este enlace para activar tu cuenta.'],
        EN: ['Activate your Zentabo account', 'Open this link to activate your account.'],
    },
    invited: {
        ES: [
            '{venue} te invita a Zentabo',
            '{venue} toma sus comandas con Zentabo y te ha dado acceso. Tu contraseña es:\n\n{word}\n\nAbre este enlace para activar tu cuenta.',
        ],
        EN: [
            '{venue} invites you to Zentabo',
            '{venue} takes its orders with Zentabo and has given you access. Your password is:\n\n{word}\n\nOpen this link to activate your account.',
        ],
    },
    added: {
        ES: ['{venue} te ha dado acceso', '{venue} te ha dado acceso. Entra en Zentabo con tu cuenta de siempre.'],
        EN: ['{venue} has given you access', '{venue} has given you access. Log in to Zentabo with your account.'],
    },
    recover: {
        ES: [
            'Recupera tu contraseña',
            'Abre este enlace para recibir una contraseña nueva. Si no la has pedido, no hagas nada.',
        ],
        EN: ['Recover your password', 'Open this link to get a new password. If you did not ask for one, do nothing.'],
    },
    password: {
        ES: ['Tu contraseña nueva', 'Tu contraseña nueva es:\n\n{word}\n\nCámbiala después de entrar.'],
        EN: ['Your new password', 'Your new password is:\n\n{word}\n\nChange it after you have logged in.'],
    },
    changing: {
        ES: [
            'Cambio de dirección',
            'Alguien quiere usar {word} en tu cuenta de Zentabo. Si no has sido tú, cambia tu contraseña: así no podrá.',
        ],
        EN: [
            'Change of address',
            'Somebody wants to use {word} for your Zentabo account. If it was not you, change your password: that stops it.',
        ],
    },
    email: {
        ES: ['Confirma tu dirección', 'Abre este enlace para usar esta dirección en tu cuenta de Zentabo.'],
        EN: ['Confirm your address', 'Open this link to use this address for your Zentabo account.'],
    },
} satisfies Record<string, { ES: Letter; EN: Letter }>;
