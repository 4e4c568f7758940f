/*
 * Gathers what the printed page needs in ngOnInit: the bar and kitchen sections from menuSection
 * and, where possible, the URL of a static map. The other two methods prepare a product's options
 * for print, by dropping invalid ones and choosing the sign before a price.
 */
import { NgTemplateOutlet } from '@angular/common';
import { ChangeDetectionStrategy, Component, Input, OnInit, inject } from '@angular/core';
import { geocodeService } from '../../../../modules/common/geocode-service';
import { languageSupport } from '../../../../modules/common/language-support';
import type { Place } from '../../../../modules/model/place';
import type { Product } from '../../../../modules/model/product';
import type { ProductOption } from '../../../../modules/model/product-option';
import { MenuGroup, menuSection } from './printed-menu';

interface Section {
    readonly type: string;
    readonly groups: readonly MenuGroup[];
}

/** The menu of a venue on paper, made of its catalogue. Its styles are those of the printed page. */
@Component({
    selector: 'ui-place-menu',
    imports: [NgTemplateOutlet],
    templateUrl: './ui-place-menu.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PlaceMenu extends languageSupport implements OnInit {
    @Input({ required: true }) place!: Place;

    protected sections: readonly Section[] = [];
    protected map: string | null = null;
    private readonly _geocode = inject(geocodeService);

    /** It is made for one print, and shows what the venue sells at that moment. */
    ngOnInit(): void {
        const { address } = this.place;
        // Both sections are kept even if one has nothing to print; its groups are then an empty
        // list.
        this.sections = (['BAR', 'KIT'] as const).map(type => ({ type, groups: menuSection(this.place, type) }));
        // Leaves map null, and has to come after the sections, which are printed with or without a
        // map.
        if (!address?.IsValid || !this._geocode.HasMaps) return;
        this.map = this._geocode.StaticUrl(address.latitude!, address.longitude!, 500, 300);
    }

    /**
     * Makes new objects, so the filtering leaves the catalogue itself unchanged. A category with
     * no valid option left is dropped.
     */
    protected categories({ categories }: Product) {
        return categories
            .map(({ name, options }) => ({ name, options: options.filter(({ IsValid }) => IsValid) }))
            .filter(({ options }) => options.length);
    }

    /**
     * An option without a price gets a plus as well.
     */
    protected sign({ Price }: ProductOption): string {
        return Price?.Neg ? '-' : '+';
    }
}
