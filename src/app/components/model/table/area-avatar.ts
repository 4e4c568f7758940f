import { compareTexts } from '../../../modules/common/compare-texts';
import type { PlaceArea } from '../../../modules/model/place-area';

/** The picture that stands for an area where it can be chosen. `back` also frames it. */
export interface AreaAvatar {
    readonly back: string;
    readonly text: string;
}

const OTHER: AreaAvatar = { back: '#989aa2', text: '#000000' };
const CHOSEN: Readonly<Record<'light' | 'dark', AreaAvatar>> = {
    light: { back: '#222428', text: '#ffffff' },
    dark: { back: '#ffd534', text: '#000000' },
};

export function areaAvatar(isChosen: boolean, isLight: boolean): AreaAvatar {
    return isChosen ? CHOSEN[isLight ? 'light' : 'dark'] : OTHER;
}

export function areaPhoto(area: PlaceArea, name: string, { back, text }: AreaAvatar): string | null {
    return area.avatarPhoto(name, back.slice(1), text.slice(1));
}

/** Areas that can be chosen, by their names; one that is new has none yet. */
export function validAreas(areas: readonly PlaceArea[]): readonly PlaceArea[] {
    return areas.filter(area => area.IsValid).sort((one, other) => compareTexts(one.name, other.name));
}
