import { TestBed } from '@angular/core/testing';
import { expect, it } from 'vitest';
import { IndexPage } from './index-page';

it('shows the house', () => {
    const page = TestBed.createComponent(IndexPage);
    expect(page.nativeElement.querySelector('[data-id="index-page"] img').alt).toBe('Zentabo');
});
